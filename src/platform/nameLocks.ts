const takenNames = new Set<string>();

/** Takes a name for this run of the app; false when it is taken. What ends with the app is free again. */
export const nameLocks = {
  async tryLock(name: string): Promise<boolean> {
    if (takenNames.has(name)) return false;
    takenNames.add(name);
    return true;
  },
  unlock: (name: string): void => void takenNames.delete(name),
};
