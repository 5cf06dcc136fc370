/**
 * Takes what a flow depends on (account, store, connection, its own counter) before its first wait. The answer tells
 * after each wait whether all of it is still the same; if not, the flow drops its result.
 */
export function holdCurrent(...sources: (() => unknown)[]): () => boolean {
  const before = sources.map((source) => source());
  return () => sources.every((source, index) => Object.is(source(), before[index]));
}
