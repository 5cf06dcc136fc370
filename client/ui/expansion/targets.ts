/** Which parts of the page a control opens and closes. Its own code decides what is open; this only names what moves. */

const controlSelector =
  'summary, button[aria-expanded], [role="button"][aria-expanded], #androidEditorLayoutMore, [data-text-collapse]';
/** A heading that can be tapped anywhere; the button in it stands for it. */
const headSelector = '[data-expand-head]';

/**
 * Lookups may miss: null and undefined pass through here and are dropped by the instanceof check
 * in expansionTargets.
 */
type Found = Iterable<Element | null | undefined>;

/**
 * An undefined root falls back to the whole document, while null gives an empty list.
 */
const findAll = (selector: string, root: ParentNode | null | undefined = document): Element[] => [
  ...(root?.querySelectorAll(selector) ?? []),
];

function detailsOf({ parentElement }: Element): Found {
  if (!(parentElement instanceof HTMLDetailsElement)) return [];
  const { name } = parentElement;
  // Opening one details element closes the open one of the same name, so the whole group counts as
  // moving. Comparing the name here spares escaping it in a selector.
  const group = name ? findAll('details[name]').filter((other) => other.getAttribute('name') === name) : [];
  return [parentElement, ...group];
}

function controlledElements(control: Element): Found {
  // The attribute may list several ids: 'a b' gives two lookups. An empty one splits into a single
  // empty string, which the filter removes.
  const ids = control.getAttribute('aria-controls')?.split(/\s+/) ?? [];
  return ids.filter(Boolean).map((id) => document.getElementById(id));
}

/** One list of subcategories opens below its row, and the one that was open closes. */
function inlineChildren(control: Element): Found {
  const row = control.closest('li');
  return [
    row?.querySelector('[data-product-inline-children]'),
    ...findAll('[data-product-inline-children]:not(.hidden)', row?.parentElement),
  ];
}

function crawlerCardBody(control: Element): Found {
  const card = control.closest('[data-crawler-credential-card]');
  // The child that holds the toggle stays in view, so just its siblings move.
  return [...(card?.children ?? [])].filter((child) => !child.contains(control));
}

/**
 * The rules don't exclude each other: a control that matches several gets the targets of them all.
 */
const rules: readonly (readonly [control: string, targets: (control: Element) => Found])[] = [
  ['summary', detailsOf],
  [':not([aria-haspopup], .tab, .search-history-toggle, .mobile-more-trigger)', controlledElements],
  ['.android-category-expand', inlineChildren],
  [
    '[data-connection-record-toggle]',
    (control) => [control.closest('[data-connection-record]')?.querySelector('[data-connection-record-details]')],
  ],
  ['[data-more-connection-records]', () => findAll('#databaseConnectionRecordHistoryList')],
  ['[data-expand-parent]', ({ parentElement }) => [parentElement]],
  ['[data-crawler-card-toggle]', crawlerCardBody],
  ['#togglePosRecentSales', () => findAll('#posRecentSalesPanel')],
  ['#androidEditorLayoutMore', () => findAll('.ael-hidden-group')],
  [
    '[data-text-collapse]',
    (control) => [control.closest('[data-collapsible-text]')?.querySelector('[data-collapsible-text-body]')],
  ],
];

/** What floats above the page takes no room in it. */
function canExpand(element: HTMLElement): boolean {
  if (!element.isConnected || element.matches('dialog, [popover]') || element.closest('.help-popover')) return false;
  if (element.closest('.menu, [role="listbox"]') && !element.matches('[data-product-inline-children]')) return false;
  const { position, display } = getComputedStyle(element);
  // An element with display contents has no box of its own whose height could be animated.
  return !['absolute', 'fixed', 'sticky'].includes(position) && display !== 'contents';
}

export function expansionControl(target: EventTarget | null): HTMLElement | null {
  if (!(target instanceof Element)) return null;
  // A control around the target comes first; the button of a tapped heading stands in only when
  // there is none.
  const control =
    target.closest<HTMLElement>(controlSelector) ??
    target.closest(headSelector)?.querySelector<HTMLElement>('button[aria-expanded]');
  return control && !control.matches(':disabled') && !control.closest('[inert]') ? control : null;
}

export function expansionTargets(control: Element): HTMLElement[] {
  // A set, since rules can name an element twice, as detailsOf does with a named parent.
  const found = new Set<HTMLElement>();
  for (const [selector, targets] of rules) {
    if (!control.matches(selector)) continue;
    for (const element of targets(control)) if (element instanceof HTMLElement) found.add(element);
  }
  const all = [...found];
  // Only the outermost targets stay: a panel's height already includes that of a list inside it.
  // This comes before canExpand, so an outer element that canExpand rejects has still removed
  // those within it.
  return all.filter((element) => !all.some((other) => other !== element && other.contains(element))).filter(canExpand);
}
