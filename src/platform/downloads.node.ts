/** Tests have no shared folders. */
export async function saveToDownloads(
  _uri: string,
  _file: { name: string; mime: string },
  _subfolder: string,
): Promise<void> {
  throw new Error('the downloads module is not available in tests');
}

export const requestFolderAccess = async (): Promise<string | null> => null;
export const listGrantedFolder = async (_folder: string): Promise<string[]> => [];
export const createSubfolder = async (parent: string, name: string): Promise<string> => `${parent}/${name}`;
export async function copyIntoGrantedFolder(_uri: string, _folder: string, _name: string): Promise<void> {}
