import { $ } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { loadEditorReferencePrice } from './reference-price';

/** The two panels under the retail price. At most one of them is open. */

const panels = {
  exchange: {
    toggle: '#togglePosSecondRetail',
    panel: '#posEditorSecondRetail',
    open: () => services.calculateSecondRetailSuggestion(),
    reset: () => services.resetSecondRetailSuggestion(),
  },
  market: {
    toggle: '#togglePosReference',
    panel: '#posEditorReferenceField',
    open: () => loadEditorReferencePrice({ automatic: true }),
    reset: () => services.resetPosReferencePrice(),
  },
} as const;
type PanelKey = keyof typeof panels;
const keys: readonly PanelKey[] = ['exchange', 'market'];

function closeHelpIn(panel: Element | null): void {
  for (const help of panel?.querySelectorAll<HTMLDetailsElement>('details.help-popover[open]') ?? []) {
    if (window.VarnoHelpAutoClose) window.VarnoHelpAutoClose.closePopover(help);
    else help.open = false;
  }
}

const isExpanded = (key: PanelKey): boolean => $(panels[key].toggle)?.ariaExpanded === 'true';

/** Closes the others first, so that what they were waiting for is dropped before a new request goes out. */
function setPosPriceToolPanel(active: PanelKey | ''): void {
  for (const key of keys) {
    const { toggle, panel, reset } = panels[key];
    const wasExpanded = isExpanded(key);
    $(toggle)?.setAttribute('aria-expanded', String(key === active));
    if (key === active) continue;
    closeHelpIn($(panel));
    $(panel)?.classList.add('hidden');
    if (wasExpanded) reset();
  }
  if (!active) return;
  $(panels[active].panel)?.classList.remove('hidden');
  void panels[active].open().then(() => bringIntoView(active));
}

/** The answer may reach below the editor's keys; who has gone on meanwhile isn't called back. */
function bringIntoView(key: PanelKey): void {
  const { toggle, panel } = panels[key];
  if (isExpanded(key) && document.activeElement === $(toggle)) $(panel)?.scrollIntoView({ block: 'nearest' });
}

function togglePosPriceToolPanel(key: PanelKey): void {
  services.setPosPriceToolPanel(isExpanded(key) ? '' : key);
}

function bindPosPriceToolPanels(): void {
  for (const key of keys) $(panels[key].toggle)?.addEventListener('click', () => togglePosPriceToolPanel(key));
  // It was opened while the phone's copy of the product was still being checked.
  editorForm()?.addEventListener('posproductverified', () => {
    if (isExpanded('exchange')) void panels.exchange.open();
  });
}

function resetPosEditorStartPosition(): void {
  services.cancelPosEditorMobileAlignment();
  services.cancelPosEditorStepScroll();
  for (const scroller of [editorForm(), editorDialog(), $('#posEditorLeftColumn')]) {
    scroller?.scrollTo({ top: 0, left: 0, behavior: 'instant' });
  }
}

export function startPriceTools(): void {
  provide({ setPosPriceToolPanel, resetPosEditorStartPosition });
  bindPosPriceToolPanels();
}
