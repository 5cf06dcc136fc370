import { $ } from '../dom';

/** The store that is chosen in the inquiry; empty without one. */
export const chosenStoreId = (): string => $<HTMLSelectElement>('#priceStoreSelect')?.value ?? '';
