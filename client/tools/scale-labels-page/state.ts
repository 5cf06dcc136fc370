import type { ScaleLabelRight, ScaleTrackingSettings } from '../../../contract/scale-labels';
import { services } from '../../core/services';

/** What the rooms of the scale's labels share. Each keeps what concerns it alone. */
export const scalePage: {
  /** Of the shop that the page was opened for; null until it is known, and after a failure. */
  config: ScaleTrackingSettings | null;
  /** For whom the page was opened last; empty when for nobody. */
  scope: string;
  /** Present while labels are being filmed, aborted or null otherwise. */
  scanController: AbortController | null;
} = { config: null, scope: '', scanController: null };

/** Changes with the account and the shop only: a lease that is renewed changes nothing here. */
export function scaleScope(): string {
  const { account_key, store_id, resource_id } = services.currentScopedIdentity();
  return JSON.stringify([account_key, store_id, resource_id]);
}

export const isScaleScan = (): boolean => scalePage.scanController?.signal.aborted === false;

export const mayScale = (right: ScaleLabelRight): boolean => scalePage.config?.permissions.includes(right) === true;
