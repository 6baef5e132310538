/** The browser's own database, for what is too large for its open storage, or nobody's business. */
const STORE = 'kept';

const resultOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

let openDatabase: Promise<IDBDatabase> | undefined;
const forgetDatabase = () => {
  openDatabase = undefined;
};

async function open(): Promise<IDBDatabase> {
  const request = indexedDB.open('nuv', 1);
  request.onupgradeneeded = () => request.result.createObjectStore(STORE);
  const database = await resultOf(request);
  // Browsers close it when they need the memory, or when the user clears what a page has stored.
  database.onclose = forgetDatabase;
  return database;
}

/** One step in it; once this has resolved, the step outlives the page. */
export async function runInDatabase<T>(operation: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  openDatabase ??= open();
  const database = await openDatabase.catch(error => {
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
