import type { SetupJob, SetupStatus } from '../../../contract/store-host';

/** One record for the life of the page. */
interface SetupPageState {
  status: SetupStatus | null;
  /** One action of the user runs at a time. */
  busy: boolean;
  /** Raised whenever another screen opens: answers asked for by an earlier one are dropped. */
  sequence: number;
  /** The job that is being followed. */
  activeJob: SetupJob | null;
}

export const page: SetupPageState = { status: null, busy: false, sequence: 0, activeJob: null };

/** How the page is left; tests watch it. */
export const departure = {
  open: (address: string): void => location.assign(address),
  replace: (address: string): void => location.replace(address),
};

export function part<T extends HTMLElement = HTMLElement>(id: string): T {
  const found = document.getElementById(id);
  if (!found) throw new Error(`The page has no #${id}.`);
  return found as T;
}

/** Another screen opens; answers whether it is still the one on screen. */
export function openScreen(name: 'home' | 'flow'): () => boolean {
  page.sequence += 1;
  part('home').hidden = name !== 'home';
  part('flow').hidden = name !== 'flow';
  return screenIsCurrent();
}

export function screenIsCurrent(): () => boolean {
  const { sequence } = page;
  return () => page.sequence === sequence;
}
