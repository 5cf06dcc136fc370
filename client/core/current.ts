/** Answers false once the work that it belongs to is out of date. */
export type CurrencyTest = () => boolean;

/**
 * Takes what a flow depends on (account, store, connection, its own counter) before its first wait. The answer tells
 * after each wait whether all of it is still the same; if not, the flow drops its result.
 */
export function holdCurrent(...sources: (() => unknown)[]): CurrencyTest {
  const before = sources.map((source) => source());
  return () => sources.every((source, index) => Object.is(source(), before[index]));
}

/**
 * What `read` brings for the present `source`; null once nobody wants it any more. A page that has just opened learns its
 * shop and its way there while it reads, and another shop may be chosen: what was answered or refused then is asked again.
 */
export async function readFor<Reply>(
  source: () => unknown,
  read: () => Promise<Reply>,
  isWanted: CurrencyTest,
): Promise<Reply | null> {
  for (;;) {
    const isSame = holdCurrent(source);
    try {
      const reply = await read();
      if (!isWanted()) return null;
      if (isSame()) return reply;
    } catch (error) {
      if (!isWanted()) return null;
      if (isSame()) throw error;
    }
  }
}
