import { Directory, File, Paths } from 'expo-file-system';

const textsFolder = () => new Directory(Paths.document, 'kept');
const fileOf = (name: string) => new File(textsFolder(), name);

/** Texts too large for the key-value storage: on Android it gives back 2 MB at most, and holds 6 in all. Their names are file names. */
export const largeTexts = {
  async get(name: string): Promise<string | undefined> {
    const file = fileOf(name);
    return file.exists ? file.text() : undefined;
  },
  async set(name: string, text: string): Promise<void> {
    textsFolder().create({ idempotent: true });
    await fileOf(name).write(text);
  },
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
