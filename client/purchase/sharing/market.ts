/*
 * Shows whether the shop takes part in the market's price, and sends a change of the switch. The
 * checkbox has already flipped when `switchMarketSharing` runs, so a refusal by the user or the
 * server has to flip it back. An accepted change is followed by a new reading of the settings.
 */
import { type MarketSharing, priceSharingPaths } from '../../../contract/price-sharing';
import { $, setOptionalTextContent } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { preciseTime } from '../../ui/dates/time-format';
import { put, readAnew } from './sending';

/** Taking part in the market's price, without the shop's name. */

const statusTexts: Readonly<Partial<Record<string, string>>> = {
  active: '已参与：本店售价匿名计入市场参考价',
  grace: '已退出市场参考价共享',
};

export function renderSharingSettings(market: MarketSharing): void {
  const toggle = $<HTMLInputElement>('#sharePricesToggle');
  if (toggle) Object.assign(toggle, { checked: market.enabled, disabled: false });
  setOptionalTextContent('sharingStatusText', statusTexts[market.status] ?? '没有参与：本店售价不计入市场参考价');
  // The status alone gives the text about having left; the end is named only while the period
  // still runs.
  const isInGrace = market.status === 'grace' && market.in_grace;
  const end = isInGrace ? preciseTime(market.grace_ends_at, '明天') : '';
  setOptionalTextContent('sharingGraceText', end && `本店售价匿名计算到 ${end}，之后完全退出`);
}

const confirmLeaving = (): Promise<boolean> =>
  services.showVarnoConfirm({
    icon: '退',
    title: '退出市场参考价共享？',
    message: '本店售价还会匿名计算一天，避免别人从参考价的变化里看出您的价格，之后不再计入。',
    confirmText: '确认退出',
  });

export async function switchMarketSharing(toggle: HTMLInputElement): Promise<void> {
  const enabled = toggle.checked;
  if (!enabled && !(await confirmLeaving())) {
    toggle.checked = true;
    return;
  }
  // Closed until the new reading is over, so that no second change starts in between.
  toggle.disabled = true;
  try {
    await put(priceSharingPaths.market, { enabled });
  } catch (error) {
    // `enabled` is what the user wanted, so its opposite is how the switch stood before.
    Object.assign(toggle, { checked: !enabled, disabled: false });
    showFailure(error);
    return;
  }
  services.notice(enabled ? '已加入市场参考价共享' : '已退出市场参考价共享');
  // `readAnew` turns a failed reading into a notice, so the switch is opened again after that too.
  await readAnew(() => Promise.all([services.loadReferenceSources(), services.loadDashboard()]));
  toggle.disabled = false;
}
