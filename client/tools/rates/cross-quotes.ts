/*
 * Reads the peso quote and the bank's yuan quote together, keeps them in the state and writes them
 * on the page. A refresh marks itself as loading, forgets the old quotes, waits for both answers
 * and then shows them or the failure. Forgetting and showing both end by redrawing the cross
 * calculator, which takes the quotes from the state. The peso side comes from DolarHoy, whatever
 * source is ticked for the peso calculator.
 */
import { type BankYuanQuote, type PesoQuote, ratePaths } from '../../../contract/tools';
import { connectionErrorText } from '../../core/connection-errors';
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { crossAmountText, yuanRateNumber } from './amounts';
import { renderCrossCalculator } from './cross-calculator';
import { crossQuoteTime } from './quote-times';
import { setRateRefreshLoading, showRateProblem } from './showing';

const timeUnread = '更新时间：等待报价';
const quoteOutputs = ['crossPesoCompra', 'crossPesoVenta', 'crossBocBuy', 'crossBocSell'];
const usedRateOutputs = ['crossUsedPesoRate', 'crossUsedBocRate'];

/** Both quotes or none: half a way leads nowhere. */
export async function refreshCrossRate(): Promise<void> {
  // A second call returns at once and doesn't wait for the running one. The flag is set before the
  // first await, so two readings can't overlap.
  if (state.crossRateLoading) return;
  setLoading(true);
  forgetQuotes();
  try {
    // The first refusal rejects the pair; an answer of the other source is then dropped.
    const [pesos, yuan] = await Promise.all([
      services.api<PesoQuote>(ratePaths.dolarHoy),
      services.api<BankYuanQuote>(ratePaths.bocRate),
    ]);
    showQuotes(pesos, yuan);
  } catch (error) {
    const message = connectionErrorText(error);
    showRateProblem($('#crossRateStatus'), '读取失败，请重试', message);
    readAgainOnceConnected($('#crossRateStatus'), error, refreshCrossRate);
    services.notice(message, true);
  } finally {
    setLoading(false);
  }
}

function setLoading(isLoading: boolean): void {
  const button = $<HTMLButtonElement>('#refreshCrossRate');
  state.crossRateLoading = isLoading;
  if (button) button.disabled = isLoading;
  setRateRefreshLoading(button, isLoading);
}

/**
 * Runs before the reading, so after a failure no old price stays beside the error.
 */
function forgetQuotes(): void {
  state.crossPesoQuote = null;
  state.crossYuanQuote = null;
  showRateProblem($('#crossRateStatus'));
  for (const id of [...quoteOutputs, ...usedRateOutputs]) setOptionalTextContent(id, '—');
  for (const id of ['crossPesoTime', 'crossBocTime']) setOptionalTextContent(id, timeUnread);
  renderCrossCalculator();
}

/**
 * The state is set first because renderCrossCalculator reads the quotes from there. Prices aren't
 * checked here: an unusable one is kept, and the calculator gives the reason in place of a result.
 */
function showQuotes(pesos: PesoQuote, yuan: BankYuanQuote): void {
  state.crossPesoQuote = pesos;
  state.crossYuanQuote = yuan;
  setOptionalTextContent('crossPesoCompra', crossAmountText(pesos.compra));
  setOptionalTextContent('crossPesoVenta', crossAmountText(pesos.venta));
  setOptionalTextContent('crossBocBuy', yuanRateNumber(yuan.buying_rate));
  setOptionalTextContent('crossBocSell', yuanRateNumber(yuan.selling_rate));
  setOptionalTextContent('crossPesoTime', `更新时间：${crossQuoteTime(pesos)}`);
  setOptionalTextContent('crossBocTime', `更新时间（北京）：${crossQuoteTime(yuan)}`);
  renderCrossCalculator();
}
