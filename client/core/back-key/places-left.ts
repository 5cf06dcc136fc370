/** Pages that the user has left by another key than a tab: the back key leads there again. */

interface Place {
  /** The tabs that open it, from the bar of the areas down to those of the page itself. */
  readonly tabs: readonly HTMLElement[];
  readonly scrollY: number;
}

const bars = 'nav.tabs, nav.subtabs, [role="tablist"], #mobileMoreMenu';
const openTabs =
  'nav.tabs .active, nav.subtabs:not(.hidden) .active, .tab-panel.active [role="tab"][aria-selected="true"]';

let left: Place[] = [];
let lastPress: { readonly place: Place; readonly isOnTab: boolean } | null = null;

const presentPlace = (): Place => ({
  tabs: [...document.querySelectorAll<HTMLElement>(openTabs)].filter((tab) => tab.checkVisibility()),
  scrollY,
});

/** What is drawn anew has no way back. */
const isStillThere = ({ tabs }: Place): boolean => tabs.every((tab) => tab.isConnected);

const isSame = (one: Place, other: Place): boolean => one.tabs.at(-1) === other.tabs.at(-1);

/** Some pages open only when an answer has come, so this looks again when it matters. */
function noteDeparture(): void {
  const present = presentPlace();
  const isLeft = lastPress !== null && !isSame(lastPress.place, present);
  if (lastPress && isLeft) {
    left = lastPress.isOnTab ? [] : [...left, lastPress.place].filter(isStillThere);
    lastPress = null;
  }
  const returnedTo = left.findIndex((place) => isSame(place, present));
  if (returnedTo >= 0) left.length = returnedTo;
}

function beforePress({ target, isTrusted }: Event): void {
  // A key that presses another one in the user's place
  if (!isTrusted) return;
  noteDeparture();
  lastPress = { place: presentPlace(), isOnTab: target instanceof Element && target.closest(bars) !== null };
}

/** False when a tab has led here. */
export function returnToPlaceLeft(): boolean {
  noteDeparture();
  lastPress = null;
  const place = left.pop();
  if (!place || !isStillThere(place)) return false;
  for (const tab of place.tabs) if (!tab.matches(openTabs)) tab.click();
  scrollTo({ top: place.scrollY, behavior: 'instant' });
  return true;
}

export function followDepartures(): void {
  document.addEventListener('click', beforePress, true);
}
