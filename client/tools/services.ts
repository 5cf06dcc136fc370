export type PesoCurrency = 'usd' | 'ars';
export type YuanCurrency = 'usd' | 'cny';
export type CrossCurrency = 'ars' | 'cny';
export type RateTarget = 'ars' | 'cny' | 'ars-cny';

/** A weighed product's label: which product, and what it costs. */
export interface ScaleLabelCode {
  readonly mode: string;
  readonly scanned_barcode: string;
  /** Its first 7 digits. */
  readonly product_barcode: string;
  readonly amount_digits: string;
  readonly amount_cents: number;
}

declare global {
  interface Window {
    /** Reads the labels of weighed products. */
    VarnoScaleBarcode?: {
      hasValidEan13CheckDigit?(code: unknown): boolean;
      parse255NoDecimal(code: unknown): ScaleLabelCode | null;
    };
    VarnoScaleTracking?: { activate(): Promise<void> | void };
    LumatraBoxCalculator?: { activate(options?: { mode?: 'multiply' }): void };
    LumatraProductRisk?: { activate(): Promise<void> };
  }
}

declare module '../core/services' {
  interface Services {
    refreshExchangeRate(): Promise<void>;
    refreshYuanRate(): Promise<void>;
    refreshCrossRate(): Promise<void>;
  }
}

declare module '../core/state' {
  interface AppState {
    exchangeRateQuote: unknown;
    exchangeRateSource: string;
    exchangeRateLoading: boolean;
    dolarInputCurrency: PesoCurrency;
    /** What was typed last, for each currency. */
    dolarInputValues: Record<PesoCurrency, string>;
    rateTarget: RateTarget | null;
    yuanRateQuote: unknown;
    yuanRateSource: string;
    yuanRateLoading: boolean;
    yuanInputCurrency: YuanCurrency;
    yuanInputValues: Record<YuanCurrency, string>;
    crossRateLoading: boolean;
    crossPesoQuote: unknown;
    crossYuanQuote: unknown;
    crossInputCurrency: CrossCurrency;
    crossInputValues: Record<CrossCurrency, string>;
  }
}
