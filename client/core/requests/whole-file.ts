/** Of the whole a large file may take minutes; of a piece nobody does, even on a poor mobile line. */
const longestSilenceMs = 10_000;
const longestTries = 3;
const retryMs = 500;

/**
 * Fetches a file of the program to its end. Behind a router that has dropped the connection nothing ever fails: after a
 * silence the file is asked for again, and so it is when its connection breaks.
 */
export async function fetchWholeFile(address: string, request: RequestInit = {}): Promise<Response> {
  for (let tries = 1; ; tries += 1) {
    const silence = new AbortController();
    // Whoever else still waits for the lost answer would hold up all who ask the browser's cache for the same file.
    const cache = tries > 1 ? 'reload' : undefined;
    try {
      return await fetchUntilSilence(address, { cache, ...request }, silence);
    } catch (error) {
      if (tries === longestTries || !navigator.onLine) throw error;
      if (!silence.signal.aborted) await new Promise((resolve) => setTimeout(resolve, retryMs));
    }
  }
}

async function fetchUntilSilence(address: string, request: RequestInit, silence: AbortController): Promise<Response> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listen = (): void => {
    clearTimeout(timer);
    timer = setTimeout(() => silence.abort(new TypeError('network error')), longestSilenceMs);
  };
  try {
    listen();
    const reply = await fetch(address, { ...request, signal: silence.signal });
    // The reply itself stays unread, for whoever wanted it.
    const reader = reply.clone().body?.getReader();
    let bytes = 0;
    listen();
    for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
      listen();
      bytes += piece.value.length;
    }
    // When somebody else's download of the same file breaks, the browser hands out nothing, as if that were all.
    if (reply.ok && bytes === 0) throw new TypeError('network error');
    return reply;
  } finally {
    clearTimeout(timer);
  }
}
