const held = new Set<string>();

/** Takes a name for this run of the app; false when it is taken. What ends with the app is free again. */
export const claim = {
  async take(name: string): Promise<boolean> {
    if (held.has(name)) return false;
    held.add(name);
    return true;
  },
  release: (name: string): void => void held.delete(name),
};
