const isStoppedInBackground = (error: unknown): boolean =>
  error instanceof Error && Reflect.get(error, 'databaseReadReason') === 'background';

function comeIntoView(): Promise<void> {
  return new Promise((resolve) => {
    const look = (): void => {
      if (document.hidden) return;
      document.removeEventListener('visibilitychange', look);
      resolve();
    };
    document.addEventListener('visibilitychange', look);
    look();
  });
}

/**
 * The phone stops reads while the page can't be seen; this one is repeated once the user is back. In full view once is
 * enough: then something else stops it.
 */
export async function readInForeground<Result>(read: () => Promise<Result>, isCurrent: () => boolean): Promise<Result> {
  for (let isRepeatedInView = false; ; ) {
    try {
      return await read();
    } catch (error) {
      if (!isStoppedInBackground(error) || isRepeatedInView) throw error;
      isRepeatedInView = !document.hidden;
      await comeIntoView();
      if (!isCurrent()) throw error;
    }
  }
}
