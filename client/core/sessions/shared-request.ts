interface Running<T> {
  scope: readonly unknown[];
  promise: Promise<T>;
}

/** One request of a kind: whoever wants the same thing at the same time shares it. */
export class SharedRequest<T> {
  #newest: Running<T> | null = null;

  /** The request that runs for exactly this scope. */
  running(scope: readonly unknown[]): Promise<T> | null {
    const newest = this.#newest;
    const isSame = newest?.scope.every((part, index) => Object.is(part, scope[index]));
    return newest && isSame ? newest.promise : null;
  }

  /** Takes the place of an older request, which still settles for those who wait for it. */
  start(scope: readonly unknown[], request: (isNewest: () => boolean) => Promise<T>): Promise<T> {
    const isNewest = () => this.#newest === running;
    const running: Running<T> = { scope, promise: Promise.resolve().then(() => request(isNewest)) };
    this.#newest = running;
    const clear = () => {
      if (isNewest()) this.#newest = null;
    };
    running.promise.then(clear, clear);
    return running.promise;
  }
}
