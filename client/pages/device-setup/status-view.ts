/*
 * Turns a reported host status into what the page shows: heading and facts as markup, the button's
 * label and whether the computer appears online. viewOfHost picks one of five views, and the order
 * of its checks matters because several flags can be set at once. Nothing here touches the page or
 * keeps state.
 */
import type { HostStatus } from '../../../contract/store-host';
import { html, type Markup } from '../../core/dom';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { count } from '../../ui/numbers/amounts';

/** How the computer stands, as its page shows it. What it reports is text, whatever it contains. */
interface HostView {
  /** Ready for an account, or its database is online. */
  online: boolean;
  content: Markup;
  button: string;
}

const updateTexts: Partial<Record<string, string>> = {
  current: '已是最新版本',
  available: '有新版本',
  downloading: '正在下载更新',
  installing: '正在安装更新',
  failed: '更新失败',
};

/** Only the value true counts. */
export const isVerified = (status: Partial<HostStatus> | null): boolean => status?.verified === true;

/**
 * An empty account name falls through to the user name. With neither the result is '', and the
 * callers put their own word for unknown in its place.
 */
export const boundAccount = ({ account_name, account_username }: Partial<HostStatus>): string =>
  account_name || account_username || '';

/**
 * A missing count is shown as 0 while one that is no number is shown as unknown: undefined becomes
 * 0, but 'muchos' becomes NaN and gives 未知.
 */
function countText(value: unknown): string {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? count(number) : '未知';
}

function databaseFacts({ product_count, checked_at }: Partial<HostStatus>): Markup {
  const time = checked_at ? `最近检查：${displayInquiryUpdateDate(checked_at)}` : '还没有检查记录';
  return html`<p>已识别商品数据库，共 <b>${countText(product_count)}</b> 件商品<small>${time}</small></p>`;
}

const heading = (text: string): Markup => html`<h2>${text}</h2>`;
const device = (name: string | undefined): Markup => html`<p>设备：${name || '数据库主机'}</p>`;
const prepare = '准备连接管理账号';
const prepareAgain = '重新准备连接';

export function viewOfHost(status: Partial<HostStatus>): HostView {
  if (!isVerified(status)) return viewOfUnverified(status);
  const facts = databaseFacts(status);
  // Must come before the check for bound alone, or a computer changing accounts would look
  // settled. It counts as online because the old account goes on working until the new one
  // confirms.
  if (status.pairing_pending && status.bound) {
    const next = html`<p>登录新的店主账号并确认后完成换绑；在此之前，原账号继续使用。</p>`;
    const title = heading('数据库主机 · 新管理账号连接已准备好');
    return { online: true, content: html`${title}${device(status.device_name)}${facts}${next}`, button: prepareAgain };
  }
  // Reached also by a bound computer without a pending pairing, so prepared wins over bound.
  if (status.prepared) {
    const next = html`<p>请登录店主账号，确认连接这台主机。</p>`;
    const title = heading('数据库主机 · 管理账号连接已准备好');
    return { online: false, content: html`${title}${device(status.device_name)}${facts}${next}`, button: prepareAgain };
  }
  if (status.bound) return viewOfBound(status, facts);
  const next = html`<p><small>现在可以直接连接管理账号，无需抄写数据库主机归属连接码。</small></p>`;
  return { online: true, content: html`${heading('数据库主机 · 商品数据库已就绪')}${facts}${next}`, button: prepare };
}

function viewOfUnverified({ database_configured }: Partial<HostStatus>): HostView {
  const reason = database_configured
    ? '已经保存商品数据库连接资料，但目前连接失败。请确认数据库主机和商品数据库服务已启动。'
    : '这台电脑上还没有识别到商品数据库。';
  const next = '新开店请返回开店助手建立商品数据库；如果数据库在另一台电脑上，请在那台电脑打开本页。';
  const content = html`${heading('请确认这台电脑是否是数据库主机')}<p>${reason}</p><p>${next}</p>`;
  return { online: false, content, button: prepare };
}

function viewOfBound(status: Partial<HostStatus>, facts: Markup): HostView {
  const { update, version, note, database_online: isOnline = false } = status;
  // A missing update report and a state not in the table both end in the waiting text.
  const updateText = updateTexts[update?.state ?? ''] ?? '等待检查更新';
  // An update error pushes aside the note, and either one replaces the standing hint.
  const hint = update?.error || note || '本店功能不依赖互联网；联网时数据库主机会检查安全更新。';
  // The account name goes in as a plain string and is shown literally, so <b>Li</b> appears with
  // its brackets; facts is already Markup and keeps its tags.
  const content = html`${heading(`数据库主机 · ${isOnline ? '商品数据库在线' : '商品数据库离线'}`)}
    <p>设备：${status.device_name || '数据库主机'} · 商品数据库：${status.database_name || 'MS2011'}</p>
    ${facts}
    <p>管理账号：${boundAccount(status) || '未知'}</p>
    <p>数据库主机：v${version || '未知'} · ${updateText}<small>${hint}</small></p>`;
  return { online: isOnline, content, button: '重新连接管理账号' };
}
