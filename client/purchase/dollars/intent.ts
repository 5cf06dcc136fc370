import { isAndroidHost } from './controls';

/** What the panel says about the next product. */
interface UsdPanelIntent {
  /** Null leaves it to how the product was bought before. */
  enabled: boolean | null;
  /** Typed in the panel and not stored. */
  rate: string;
  /** The typed rate is meant for this device. */
  unified: boolean;
  rateDraft: boolean;
}

export const panelIntent: UsdPanelIntent = { enabled: null, rate: '', unified: true, rateDraft: false };

/** The controls show the panel's own state, and not an open product's. */
export const panelMode = { isOn: true };

/** On the phone the panel is opened by a key, and the arrangement of the editor may say in which currency one buys. */
export const phoneMode: { isOpen: boolean; choice: 'on' | 'off' | null } = { isOpen: false, choice: null };

export const layoutCurrency = (): 'USD' | 'ARS' | null =>
  (isAndroidHost() && window.VarnoAndroidEditorLayout?.currency()) || null;

/** What the next product follows, or the open one. */
export function presentIntent(): UsdPanelIntent {
  const { choice } = phoneMode;
  if (choice === 'on') return { ...panelIntent, enabled: true };
  if (choice === 'off') return { ...panelIntent, enabled: false, rateDraft: false };
  const currency = layoutCurrency();
  return currency ? { ...panelIntent, enabled: currency === 'USD', rateDraft: false } : { ...panelIntent };
}
