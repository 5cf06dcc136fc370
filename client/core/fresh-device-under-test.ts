// Files of tests that run one after another share a browser: each begins on a device that has kept nothing.
localStorage.clear();
sessionStorage.clear();
for (const { name = '' } of await cookieStore.getAll()) await cookieStore.delete(name);
for (const name of await caches.keys()) await caches.delete(name);
for (const { name = '' } of await indexedDB.databases()) {
  await new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = resolve;
    request.onerror = reject;
  });
}

export {};
