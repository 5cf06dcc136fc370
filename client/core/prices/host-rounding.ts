import { isNativeApp } from '../host/mode';
import { type Rounding, toCents, toPesos } from './from-cost';

/** The phone app and the desktop shell reckon in cents, a browser in whole pesos. */
export const afterTaxRounding = (): Rounding => (isNativeApp() ? toCents : toPesos);
