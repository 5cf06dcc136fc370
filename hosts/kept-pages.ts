/**
 * The phone app and the desktop shell have their pages with them. Here the program's worker keeps them; but it would
 * keep a page only from its second opening on, and until then answer with one that has no stand-in.
 */
export async function keepPages(): Promise<void> {
  await navigator.serviceWorker?.ready;
  try {
    for (const name of await caches.keys()) {
      if (name.startsWith('lumatra-shell-')) await (await caches.open(name)).addAll(['/', '/app', '/login']);
    }
  } catch {
    // Without a network there is nothing newer to keep.
  }
}
