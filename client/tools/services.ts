export type PesoCurrency = 'usd' | 'ars';
export type YuanCurrency = 'usd' | 'cny';
export type CrossCurrency = 'ars' | 'cny';
export type RateTarget = 'ars' | 'cny' | 'ars-cny';

declare global {
  interface Window {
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
