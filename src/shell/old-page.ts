/** Only a web page can stay open while the server gets a newer version. */
export {};
