/*
 * Builds one view for each promotion tab whose tab and panel elements both exist, and keeps the
 * views in a single module-wide list in the order of PROMOTION_TABS. buildViews fills that list,
 * and the finders read it, taking the page's markup (the "active" class, the selected tab) as the
 * truth about what is shown. Each view also carries the changing state of its list: order, rows
 * drawn and what blocks writing. Its buttons hand their work to services.
 */
import type { PromotionType } from '../../../contract/promotions';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { PROMOTION_TABS } from '../kinds';
import { rowsAtOnce } from '../rows/growing';
import { firstColumn, type ListOrder } from '../rows/order';
import { type ActionSlot, createPromotionActionSlot, type Reason } from './action-slot';
import { createListHead, type ListHead } from './list-head';

/** A tab's panel: its search, what keeps the user from writing, and its list. */
export interface TabView extends ListHead {
  readonly type: PromotionType;
  readonly tab: HTMLElement;
  readonly addSlot: ActionSlot;
  readonly access: { box: HTMLElement; spinner: HTMLElement; copy: HTMLElement; retry: HTMLButtonElement };
  order: ListOrder;
  /** How many activities the user has scrolled to. */
  drawn: number;
  /** Why nothing may be written now; without a text it may. */
  blocked: Reason;
}

const views: TabView[] = [];

export const promotionsPage = (): HTMLElement | null => $('#promotions');
export const isPageShown = (): boolean => promotionsPage()?.classList.contains('active') ?? false;
export const tabViews = (): readonly TabView[] => views;

/**
 * Undefined while no tab is marked as selected, and before buildViews has run.
 */
export const activeView = (): TabView | undefined => views.find(({ tab }) => tab.ariaSelected === 'true');

const placeholder = '搜索条码、商品或活动名称';

function accessBox(): TabView['access'] {
  const box = document.createElement('div');
  box.className = 'promotion-access';
  box.role = 'status';
  box.hidden = true;
  setHtml(
    box,
    html`<i class="busy-ring" aria-hidden="true"></i><span></span><button class="key dense" type="button">重新核对</button>`,
  );
  // Relies on the order in the markup above: ring, text, button. The check narrows the types and
  // throws as soon as the markup no longer fits.
  const [spinner, copy, retry] = box.children;
  if (!(spinner instanceof HTMLElement && copy instanceof HTMLElement && retry instanceof HTMLButtonElement)) {
    throw new Error('The box for the verification is incomplete.');
  }
  return { box, spinner, copy, retry };
}

function buildView(tab: HTMLElement, panel: HTMLElement, type: PromotionType): TabView {
  // The callback uses `view`, which is declared further down, so it may run only after buildView
  // has reached that declaration. It goes back to the first portion of rows before the page is
  // drawn.
  const head = createListHead(panel, placeholder, () => {
    view.drawn = rowsAtOnce;
    void services.showPromotionsPage();
  });
  const access = accessBox();
  head.list.before(access.box);
  // The add slot gets a function for `blocked`, not its value, so it sees a reason that is put
  // into the view later.
  const view: TabView = {
    ...head,
    type,
    tab,
    access,
    addSlot: createPromotionActionSlot(head.add, 'add', () => view.blocked),
    order: { column: firstColumn, isDescending: false },
    drawn: rowsAtOnce,
    blocked: { text: '', kind: 'warning' },
  };
  access.box.id = `promotion-access-${type}`;
  head.refresh.addEventListener('click', () => void services.loadPromotionDirectory());
  access.retry.addEventListener('click', () => void services.loadPromotionDirectory({ force: true }));
  head.add.addEventListener('click', () => services.openPromotionEditor(type));
  return view;
}

/**
 * Needs the tabs and panels in the document and is meant to run once: it appends to the list
 * without emptying it. A kind without a tab or panel is skipped.
 */
export function buildViews(): void {
  for (const { tab: key, type } of PROMOTION_TABS) {
    const tab = $(`#promotion-tab-${key}`);
    const panel = $(`#promotion-panel-${key}`);
    if (tab && panel) views.push(buildView(tab, panel, type));
  }
}
