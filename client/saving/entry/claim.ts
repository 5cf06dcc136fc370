/**
 * Of several pages of the app one alone works on a job. The browser gives it back when the page ends; where it knows no
 * locks, each page works as if it were the only one.
 */
export function claim(key: string): Promise<(() => void) | null> {
  const { locks }: Partial<Navigator> = navigator;
  if (!locks) return Promise.resolve(() => {});
  return new Promise((resolve) => {
    locks
      .request(`varno-product-save:${key}`, { ifAvailable: true }, (lock) =>
        lock ? new Promise<void>((release) => resolve(release)) : resolve(null),
      )
      .catch(() => resolve(() => {}));
  });
}
