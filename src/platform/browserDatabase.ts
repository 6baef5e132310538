/** The browser's database (IndexedDB) holds what is too large for localStorage, or must not be readable there. */
const STORE = 'kept';

/** Waits for a database request and returns its result. */
const resultOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

let openedDatabase: Promise<IDBDatabase> | undefined;
/** Makes the next operation open the database again. */
const forgetDatabase = () => {
  openedDatabase = undefined;
};

/** Opens the browser's database and returns it, creating it at the first use. Rejects if the browser stores nothing. */
async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open('nuv', 1);
  request.onupgradeneeded = () => request.result.createObjectStore(STORE);
  const database = await resultOf(request);
  // Browsers close the database when they need the memory, or when the user clears the page's data.
  database.onclose = forgetDatabase;
  return database;
}

/**
 * Runs one operation on the browser's database and returns its result, once a change is safely stored. Rejects if it
 * fails; nothing is changed then.
 */
export async function runInDatabase<T>(operation: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  openedDatabase ??= openDatabase();
  const database = await openedDatabase.catch(error => {
    forgetDatabase();
    throw error;
  });
  const transaction = database.transaction(STORE, 'readwrite');
  const written = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });
  const [result] = await Promise.all([resultOf(operation(transaction.objectStore(STORE))), written]);
  return result;
}
