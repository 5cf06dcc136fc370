/*
 * Knows the sources of the yuan rate and writes the texts, logo and links of the ticked one into
 * the page. The ticked choice in the page decides; `renderYuanRateSource` copies it to the shared
 * state, where a refresh can see which source was shown last. What differs by source comes from
 * one table, what differs between a bank and a market from another.
 */
import type { YuanSource } from '../../../contract/tools';
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { chosenSource, markChosenSource } from './showing';

interface YuanSourceSettings {
  name: string;
  label: string;
  description: string;
  /** A picture in `rates/`. */
  logo: string;
  note: string;
  /** The source's pages of the two rates; "" where it has none. */
  cny: string;
  /**
   * With "", the second link is hidden.
   */
  cnh: string;
}

/**
 * Keyed by `YuanSource`, so a source that is added to the type doesn't compile until it has its
 * settings here.
 */
const yuanSourceSettings: Readonly<Record<YuanSource, YuanSourceSettings>> = {
  boc: {
    name: '中国银行',
    label: '美元现汇（汇款）牌价',
    description: '现汇买卖价（汇款/账户美元，非现钞）',
    logo: 'boc-logo.svg',
    note: '数据来源：中国银行官方外汇牌价。当前采用现汇价，适用于汇款或账户美元，不是现钞价；官网以每 100 USD 报价，系统显示前已除以 100。',
    cny: 'https://www.boc.cn/sourcedb/whpj/',
    cnh: '',
  },
  tradingview: {
    name: 'TradingView',
    label: '市场行情',
    description: '在岸与离岸人民币的市场行情',
    logo: 'tradingview-logo.svg',
    note: '数据来源：TradingView 市场行情。市场价随时变动，银行和兑换点的成交价会有差别。',
    cny: 'https://www.tradingview.com/symbols/USDCNY/',
    cnh: 'https://www.tradingview.com/symbols/USDCNH/',
  },
  investing: {
    name: 'Investing.com',
    label: '实时数据',
    description: '在岸与离岸人民币的实时数据',
    logo: 'investing-logo.svg',
    note: '数据来源：Investing.com 实时数据。市场价随时变动，银行和兑换点的成交价会有差别。',
    cny: 'https://www.investing.com/currencies/usd-cny',
    cnh: 'https://www.investing.com/currencies/usd-cnh',
  },
};

/**
 * The page has two places for rates. A bank fills them with its buying and selling price, a market
 * with its onshore and offshore rate.
 */
const presentations = {
  bank: {
    first: { icon: '买', code: 'Compra', title: '银行现汇买入价', description: '汇款/账户美元，非现钞' },
    second: { icon: '卖', code: 'Venta', title: '银行现汇卖出价', description: '汇款/账户美元，非现钞' },
    calculator: '按银行现汇买卖价换算',
    link: '查看中国银行牌价 ↗',
  },
  market: {
    first: { icon: '岸', code: 'CNY', title: '在岸人民币', description: '中国大陆市场的汇率' },
    second: { icon: '离', code: 'CNH', title: '离岸人民币', description: '中国大陆以外市场的汇率' },
    calculator: '按在岸和离岸市场汇率换算',
    link: '查看 USD/CNY ↗',
  },
} as const;

/**
 * `hasOwn` and not `in`, which would also accept inherited names such as "toString".
 */
const isYuanSource = (value: string | undefined): value is YuanSource =>
  value !== undefined && Object.hasOwn(yuanSourceSettings, value);

export function selectedYuanRateSource(): YuanSource {
  const chosen = chosenSource('yuanRateSource');
  // With nothing ticked, or a value that isn't in the table, the bank is the source.
  return isYuanSource(chosen) ? chosen : 'boc';
}

export function renderYuanRateSource(): void {
  const source = selectedYuanRateSource();
  const { name, label, description, logo, note, cny, cnh } = yuanSourceSettings[source];
  // `refreshYuanRate` compares this with the ticked source to see whether a running read is
  // already for it, so it has to be read there before this line changes it.
  state.yuanRateSource = source;
  markChosenSource('yuanRateSource');
  $('#yuanSourceBrand')?.setAttribute('aria-label', `汇率来源：${name}`);
  $('#yuanSourceLogo')?.setAttribute('src', `/rates/${logo}`);
  setOptionalTextContent('yuanSourceName', name);
  setOptionalTextContent('yuanSourceDescription', description);
  setOptionalTextContent('yuanSourceBadge', `${name} · ${label}`);
  setOptionalTextContent('yuanSourceNote', note);
  $('#yuanCnySourceLink')?.setAttribute('href', cny);
  const second = $('#yuanCnhSourceLink');
  // The "#" merely fills the address of a link that the next line hides.
  second?.setAttribute('href', cnh || '#');
  second?.toggleAttribute('hidden', cnh === '');
  renderYuanQuotePresentation(source);
}

/** A bank has one rate for buying and one for selling, a market one at home and one abroad. */
function renderYuanQuotePresentation(source: YuanSource): void {
  const isBank = source === 'boc';
  const { first, second, calculator, link } = presentations[isBank ? 'bank' : 'market'];
  // The ids are put together from the place and the part: `yuanCny` and `Icon` give `yuanCnyIcon`.
  // For the bank, `yuanCnh` therefore holds the selling price.
  for (const [rate, texts] of [
    ['yuanCny', first],
    ['yuanCnh', second],
  ] as const) {
    setOptionalTextContent(`${rate}Icon`, texts.icon);
    setOptionalTextContent(`${rate}Code`, texts.code);
    setOptionalTextContent(`${rate}Title`, texts.title);
    setOptionalTextContent(`${rate}Description`, texts.description);
    // The help beside each rate is shown for markets and hidden for the bank.
    $(`#${rate}Help`)?.toggleAttribute('hidden', isBank);
  }
  setOptionalTextContent('yuanCalculatorDescription', calculator);
  setOptionalTextContent('yuanCnySourceLink', link);
}
