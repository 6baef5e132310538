import { Directory, File, Paths } from 'expo-file-system';

const textsFolder = () => new Directory(Paths.document, 'kept');
const fileOf = (name: string) => new File(textsFolder(), name);

/**
 * Stores texts that are too large for `storage`: on Android that returns 2 MB at most, and holds 6 MB in all. Names
 * must be valid file names.
 */
export const largeTexts = {
  async get(name: string): Promise<string | undefined> {
    const file = fileOf(name);
    return file.exists ? file.text() : undefined;
  },
  /** Stores a text, replacing an earlier one of this name. Rejects if that fails. */
  async set(name: string, text: string): Promise<void> {
    textsFolder().create({ idempotent: true });
    await fileOf(name).write(text);
  },
  /** Deletes a stored text. Rejects if there is none. */
  async remove(name: string): Promise<void> {
    fileOf(name).delete();
  },
  async listNames(): Promise<string[]> {
    return textsFolder().exists
      ? textsFolder()
          .list()
          .map(file => file.name)
      : [];
  },
};
