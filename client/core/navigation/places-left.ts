/** Pages that the user has left by another key than one of the bars: the back key leads there again. */

interface PlaceLeft {
  /** The key of a bar that opens it. */
  readonly key: HTMLElement;
  readonly scrollY: number;
}

const bars = 'nav.tabs, nav.subtabs, #mobileMoreMenu';
const openPages = 'nav.tabs .active, nav.subtabs:not(.hidden) .active';

let left: PlaceLeft[] = [];
let lastPress: (PlaceLeft & { readonly isInBar: boolean }) | null = null;

/** Bars within an area come after it. */
const presentKey = (): HTMLElement | undefined => [...document.querySelectorAll<HTMLElement>(openPages)].at(-1);

/** Some pages open only when an answer has come, so this looks again when it matters. */
function noteDeparture(): void {
  const key = presentKey();
  const before = left.findIndex((place) => place.key === key);
  if (before >= 0) left.length = before;
  else if (lastPress && lastPress.key !== key) left = lastPress.isInBar ? [] : [...left, lastPress];
  if (lastPress?.key !== key) lastPress = null;
}

function beforePress({ target, isTrusted }: Event): void {
  // A key that presses another one in the user's place
  if (!isTrusted) return;
  noteDeparture();
  const key = presentKey();
  lastPress = key ? { key, scrollY, isInBar: target instanceof Element && target.closest(bars) !== null } : null;
}

/** False when a key of a bar has led here. */
export function returnToPlaceLeft(): boolean {
  noteDeparture();
  lastPress = null;
  const place = left.pop();
  if (!place) return false;
  place.key.click();
  scrollTo({ top: place.scrollY, behavior: 'instant' });
  return true;
}

export function followDepartures(): void {
  document.addEventListener('click', beforePress, true);
}
