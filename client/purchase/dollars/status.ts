/*
 * Puts messages about dollars and rates in two places, the panel and the product editor, and
 * decides by their wording whether they stand out there. Messages from the other modules pass
 * through say, so changing a text can also change where it is seen.
 */
import { controls } from './controls';
import { editorStatus } from './editor-fields';
import { entry } from './entry';
import { panelMode } from './intent';
import { isSameRate, readDeviceRate, shownRate } from './rate';

/** What there is to say about dollars. Only what the user must see to is shown everywhere. */

const panelTips = ['请填写', '未确认保存', '尚未读取', '已切换', '已修改统一汇率'];
/**
 * The bare 请 makes this list wider than the panel's: 请先填写美元汇率 stands out in the editor but not in
 * the panel, which looks for 请填写.
 */
const editorTips = ['请', '未确认', '尚未读取', '已切换', '已有更新', '上次保存'];

const speaksOf = (message: string, words: readonly string[]): boolean => words.some((word) => message.includes(word));

export function say(message: string): void {
  controls.status.textContent = message;
  controls.panel.title = message;
  const isPanelTip = speaksOf(message, panelTips);
  controls.status.classList.toggle('usd-error-tip', isPanelTip);
  controls.status.classList.toggle('visually-hidden', !isPanelTip);
  // In panel mode the editor gets an empty text, which matches no tip and so hides its line.
  const inEditor = panelMode.isOn ? '' : message;
  editorStatus.textContent = inEditor;
  const isTip = speaksOf(inEditor, editorTips);
  editorStatus.classList.toggle('usd-error-tip', isTip);
  editorStatus.hidden = !isTip;
}

/** Gone after a while, unless something else has been said. */
export function sayForAWhile(message: string): void {
  say(message);
  setTimeout(() => {
    if (controls.status.textContent === message) say('');
  }, 15_000);
}

export const unconfirmedRate = (saved: string, device: string): string =>
  device
    ? `上次保存的汇率 ${shownRate(saved)} 与本机汇率 ${shownRate(device)} 不同，请重新填写“美元汇率”，再保存。`
    : '本机还没有保存汇率，请填写这件商品的“美元汇率”，再保存。';

export function showRateStatus(): void {
  const { saved } = entry;
  const device = readDeviceRate();
  // Empty means there is nothing to compare: pesos are on, or the saved purchase was not in
  // dollars.
  const rate = controls.enabled.checked && saved?.currency === 'USD' ? saved.rate : '';
  // A device without a rate raises no warning here; that wording is for checkRate in record.ts,
  // when the product is saved.
  const differs = rate !== '' && device !== '' && !isSameRate(rate, device);
  say(differs ? unconfirmedRate(rate, device) : '此汇率只保存在当前设备；商品金额在保存商品后写入。');
}
