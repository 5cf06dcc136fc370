import { showFailure } from '../requests/show-failure';
import { isPanelShown } from './shown-area';

/** Who has no shop can't have its things read: the page says so itself, and reads them once there is one. */

type Read = () => unknown;

const lacksShop = (panel: string): boolean =>
  document.getElementById(panel)?.matches('.without-shop [data-needs-shop]') ?? false;

let waiting: { panel: string; read: Read } | null = null;

async function readWhatWaited(): Promise<void> {
  if (!waiting || lacksShop(waiting.panel)) return;
  const { panel, read } = waiting;
  waiting = null;
  // A page that is opened later reads by itself.
  if (isPanelShown(panel)) await read();
}

const followConnection = (): void => void readWhatWaited().catch(showFailure);

export async function readWithShop(panel: string, read: Read): Promise<void> {
  waiting = lacksShop(panel) ? { panel, read } : null;
  if (waiting) window.addEventListener('varno:catalog-connected', followConnection);
  else await read();
}
