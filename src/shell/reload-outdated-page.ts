/** Only a web page can stay open while a newer version is deployed. */
export {};
