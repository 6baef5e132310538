/** Returns the native part of expo-file-system, with the files in memory. */
export function createFileSystem(SharedObject: new () => object) {
  const stored = new Map<string, Buffer | null>();
  const folders = {
    cacheDirectory: 'file:///cache/',
    bundleDirectory: 'file:///bundle/',
    documentDirectory: 'file:///data/files/',
  };
  /** Returns the name under which a file is stored: addresses are encoded and may end with a slash. */
  const clean = (uri: string) => decodeURIComponent(uri.replace(/\/+$/, ''));
  for (const uri of Object.values(folders)) stored.set(clean(uri), null);

  class Entry extends SharedObject {
    uri: string;
    constructor(uri: string) {
      super();
      this.uri = uri;
    }
    validatePath() {}
    get exists() {
      return stored.has(clean(this.uri));
    }
    delete() {
      stored.delete(clean(this.uri));
    }
  }
  class FileSystemFile extends Entry {
    async write(text: string, { encoding = 'utf8' }: { encoding?: BufferEncoding } = {}) {
      stored.set(clean(this.uri), Buffer.from(text, encoding));
    }
    async base64() {
      const content = stored.get(clean(this.uri));
      if (!content) throw new Error(`${this.uri} can't be read`);
      return content.toString('base64');
    }
  }
  class FileSystemDirectory extends Entry {
    private make<T extends Entry>(entry: T, content: Buffer | null): T {
      if (!this.exists) throw new Error(`${this.uri} doesn't exist`);
      stored.set(clean(entry.uri), content);
      return entry;
    }
    createFile(name: string) {
      return this.make(new FileSystemFile(`${clean(this.uri)}/${name}`), Buffer.alloc(0));
    }
    createDirectory(name: string) {
      return this.make(new FileSystemDirectory(`${clean(this.uri)}/${name}`), null);
    }
  }
  const info = (uri: string) => ({
    exists: stored.has(clean(uri)),
    isDirectory: stored.get(clean(uri)) === null,
  });
  return { ...folders, FileSystemFile, FileSystemDirectory, info };
}
