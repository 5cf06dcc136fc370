/**
 * The one observer of the page. Whoever decorates elements or follows their changes registers here; all of it is done
 * together, once a frame, before the page is painted. A page at rest costs nothing.
 */
type Changed = (records: readonly MutationRecord[]) => void;

const followers = new Set<Changed>();
const attributes = new Set<string>();
let observer: MutationObserver | null = null;
let waiting: MutationRecord[] = [];
let frame = 0;

function deliver(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  const records = waiting;
  waiting = [];
  if (records.length) for (const changed of followers) changed(records);
}

function collect(records: MutationRecord[]): void {
  waiting.push(...records);
  // A hidden page paints no frames; its changes must not pile up until it is shown again.
  if (document.hidden) deliver();
  else frame ||= requestAnimationFrame(deliver);
}

function observe(): void {
  observer ??= new MutationObserver(collect);
  observer.observe(document.documentElement, {
    subtree: true,
    childList: true,
    characterData: true,
    ...(attributes.size ? { attributeFilter: [...attributes] } : {}),
  });
}

function deliverWhenHidden(): void {
  if (document.hidden) deliver();
}

/**
 * Gives every frame's changes of content and text, and of the named attributes. Other followers ask for attributes of
 * their own, so a record may tell of one that this follower never named.
 */
export function followPage(changed: Changed, watchedAttributes: readonly string[] = [], signal?: AbortSignal): void {
  if (signal?.aborted) return;
  if (!followers.size) document.addEventListener('visibilitychange', deliverWhenHidden);
  followers.add(changed);
  for (const name of watchedAttributes) attributes.add(name);
  observe();
  signal?.addEventListener('abort', () => {
    followers.delete(changed);
    if (followers.size) return;
    observer?.disconnect();
    attributes.clear();
    waiting = [];
    document.removeEventListener('visibilitychange', deliverWhenHidden);
  });
}

/** From here on a list is searched as a whole, not row by row: five thousand rows come in one record. */
const longList = 20;

function childAround(element: Element, ancestor: Node): Node {
  let child: Node = element;
  while (child.parentNode && child.parentNode !== ancestor) child = child.parentNode;
  return child;
}

/** Elements that a batch of changes has put into the page and that match, each once. */
export function addedElements<T extends Element = HTMLElement>(
  records: readonly MutationRecord[],
  selector: string,
): Set<T> {
  const found = new Set<T>();
  for (const record of records) {
    if (record.type !== 'childList') continue;
    const { target, addedNodes } = record;
    if (addedNodes.length > longList && target instanceof Element && target.isConnected) {
      const added = new Set<Node>(addedNodes);
      for (const element of target.querySelectorAll<T>(selector)) {
        if (added.has(childAround(element, target))) found.add(element);
      }
      continue;
    }
    for (const node of addedNodes) {
      if (!(node instanceof Element) || !node.isConnected) continue;
      const nearest = node.closest<T>(selector);
      if (nearest === node) found.add(nearest);
      for (const element of node.querySelectorAll<T>(selector)) found.add(element);
    }
  }
  return found;
}

/** Decorates every matching element once: those of the page now, and each that is added later. */
export function decorateElements<T extends Element = HTMLElement>(
  selector: string,
  decorate: (elements: readonly T[]) => void,
  signal?: AbortSignal,
): void {
  const known = new WeakSet<T>();
  const decorateNew = (elements: Iterable<T>): void => {
    const fresh = [...elements].filter((element) => !known.has(element));
    for (const element of fresh) known.add(element);
    if (fresh.length) decorate(fresh);
  };
  followPage((records) => decorateNew(addedElements<T>(records, selector)), [], signal);
  decorateNew(document.querySelectorAll<T>(selector));
}
