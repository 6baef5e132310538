/** The browser's own database, for what is too large for its open storage, or nobody's business. */
const STORE = 'kept';

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

let opened: Promise<IDBDatabase> | undefined;
const close = () => {
  opened = undefined;
};

async function open(): Promise<IDBDatabase> {
  const request = indexedDB.open('nuv', 1);
  request.onupgradeneeded = () => request.result.createObjectStore(STORE);
  const database = await answerOf(request);
  // Browsers close it when they need the memory, or when the user clears what a page has stored.
  database.onclose = close;
  return database;
}

/** One step in it; once this has resolved, the step outlives the page. */
export async function inDatabase<T>(step: (store: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  opened ??= open();
  const database = await opened.catch(error => {
    close();
    throw error;
  });
  const transaction = database.transaction(STORE, 'readwrite');
  const written = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });
  const [answer] = await Promise.all([answerOf(step(transaction.objectStore(STORE))), written]);
  return answer;
}
