let last: Promise<unknown> = Promise.resolve();

/** What is written into the catalogue is written one after another: an older answer never covers a newer one. */
export function inTurn<T>(task: () => Promise<T>): Promise<T> {
  const done = last.then(task);
  last = done.catch(() => {});
  return done;
}
