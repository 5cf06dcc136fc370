import type { PrinterState } from '../../core/host/bridges';

/** On its way: ask again in a moment. */
export const isBeingConnected = ({ phase }: Pick<PrinterState, 'phase'>): boolean =>
  phase === 'connecting' || phase === 'recovering';
