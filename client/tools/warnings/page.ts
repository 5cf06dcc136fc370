import type { ProductRiskConfig } from '../../../contract/product-risk';
import type { Day } from '../../../contract/values';
import type { AppBridge } from '../../core/bridge/app-bridge';
import { errorMessage } from '../../core/requests/error';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import type { FilledFiling } from './filing-rules';

/** What the parts of the page have in common. */
export const riskPage: {
  config: ProductRiskConfig | null;
  /** Filled in and without a fault; it is sent once its author has agreed. */
  pending: FilledFiling | null;
  /** The server's time, and how long this page ran then. */
  clock: { readonly instant: number; readonly loadedAt: number } | null;
} = { config: null, pending: null, clock: null };

/** Looked up at each call: some of its members are replaced while the page runs. */
export function bridge(): AppBridge {
  if (!window.LumatraAppBridge) throw new Error('The page offers its scripts nothing.');
  return window.LumatraAppBridge;
}

export const tellFailure = (error: unknown): unknown => bridge().notice(errorMessage(error), true);

export function takeClock({ filing_now }: ProductRiskConfig): void {
  const instant = Date.parse(filing_now);
  if (!Number.isNaN(instant)) riskPage.clock = { instant, loadedAt: performance.now() };
}

/** By the server's clock, as the device's may be wrong. */
export function registryToday(): Day {
  const { clock } = riskPage;
  const now = clock ? clock.instant + Math.max(0, performance.now() - clock.loadedAt) : Date.now();
  return buenosAiresTime(new Date(now)).slice(0, 10);
}
