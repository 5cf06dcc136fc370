export const wait = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Undefined when nothing was heard in time. */
export const within = <T>(answer: Promise<T>, limitMs: number): Promise<T | undefined> =>
  Promise.race([answer, wait(limitMs).then(() => undefined)]);
