import { $ } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { consolePanel } from '../console-state/place';
import type { MPSyncAnimation } from '../published';

/** Rings turn on the phone for as long as the store's computer reads the official records. */
export function startSyncSign(): void {
  const set = (isRunning: unknown): void => {
    const panel = consolePanel();
    if (!hasPhoneShell() || !panel) return;
    panel.toggleAttribute('data-mp-sync-active', isRunning === true);
    $('#mpRefresh')?.setAttribute('aria-busy', String(isRunning === true));
    $('#mpBanner')?.setAttribute('aria-busy', String(isRunning === true));
  };
  window.VarnoMPSyncAnimation = Object.freeze({ set } satisfies MPSyncAnimation);
}
