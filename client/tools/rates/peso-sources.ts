/*
 * Holds what differs between the peso sources and shows which one is chosen. The ticked input on
 * the page decides; the state and the texts are brought into line with it when the source is
 * rendered.
 */
import { type PesoSource, ratePaths } from '../../../contract/tools';
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { chosenSource, markChosenSource } from './showing';

interface PesoSourceSettings {
  path: string;
  badge: string;
  description: string;
  link: { address: string; text: string };
}

/**
 * The Record type demands an entry for each PesoSource, so a new source without settings doesn't
 * compile.
 */
export const pesoSourceSettings: Readonly<Record<PesoSource, PesoSourceSettings>> = {
  dolarhoy: {
    path: ratePaths.dolarHoy,
    badge: 'DolarHoy · Dólar Blue',
    description: '当前金额计算使用 DolarHoy 的 Dólar Blue 汇率。',
    link: { address: 'https://dolarhoy.com/', text: '前往 DolarHoy 官网查看历史走势 ↗' },
  },
  bna: {
    path: ratePaths.bnaRate,
    badge: 'BNA · 官网美元价格',
    description: '当前金额计算使用 BNA 官网的美元汇率。',
    link: { address: 'https://www.bna.com.ar/Personas', text: '前往 BNA 官网查看牌价 ↗' },
  },
};

/**
 * Anything but a ticked 'bna', even no tick at all, means 'dolarhoy', so callers get a source that
 * has settings.
 */
export const selectedExchangeRateSource = (): PesoSource =>
  chosenSource('exchangeRateSource') === 'bna' ? 'bna' : 'dolarhoy';

export function renderExchangeRateSource(): void {
  const source = selectedExchangeRateSource();
  const { badge, description, link } = pesoSourceSettings[source];
  state.exchangeRateSource = source;
  markChosenSource('exchangeRateSource');
  setOptionalTextContent('exchangeRateSourceBadge', badge);
  setOptionalTextContent('exchangeRateSourceDescription', description);
  setOptionalTextContent('exchangeRateSourceLink', link.text);
  $<HTMLAnchorElement>('#exchangeRateSourceLink')?.setAttribute('href', link.address);
}
