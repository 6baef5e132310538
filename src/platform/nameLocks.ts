const takenNames = new Set<string>();

/**
 * Locks names, so that two parts of the app don't work on the same thing, such as a draft. All locks end with the app.
 */
export const nameLocks = {
  /** Locks a name and returns true. Returns false, without waiting, if it is already locked. */
  async tryLock(name: string): Promise<boolean> {
    if (takenNames.has(name)) return false;
    takenNames.add(name);
    return true;
  },
  /** Frees a name. Does nothing if it isn't locked. */
  unlock: (name: string): void => void takenNames.delete(name),
};
