/*
 * Fetches a supplier's rules from the account server and hands them to the browser as a download.
 * The button is locked for as long as that takes. A refusal becomes an Error that passes through
 * to the caller, after the button has its label back.
 */
import { crawlerParts, crawlerPaths } from '../../../contract/crawlers';
import { isRecord } from '../../core/json-record';
import { askAccountServer } from '../../core/requests/account-server';
import { services } from '../../core/services';
import { shopAddress } from '../shop-address';

/** A wholesaler's rules and schedules as a file, without accounts and prices. */

const addressLifeMs = 1000;

async function requestFile(supplier: string): Promise<Response> {
  const path = `${crawlerPaths.crawlers}/${encodeURIComponent(supplier)}${crawlerParts.logic}`;
  const reply = await askAccountServer(shopAddress(path), { headers: { Accept: 'application/json' } });
  if (reply.ok) return reply;
  const refusal: unknown = await reply.json().catch(() => null);
  throw new Error(messageOf(refusal) || '采集规则没有导出，请稍后再试。');
}

/**
 * Accepts both `{detail: "x"}` and `{detail: {message: "x"}}`. A missing detail gives an empty
 * string, and requestFile then uses its own sentence.
 */
function messageOf(refusal: unknown): string {
  const detail = isRecord(refusal) ? refusal.detail : '';
  return String((isRecord(detail) ? detail.message : detail) ?? '');
}

/**
 * Stops at a quote or semicolon: `filename="a.json"` gives a.json.
 */
const nameIn = (reply: Response): string | undefined =>
  /filename="?([^";]+)/i.exec(reply.headers.get('Content-Disposition') ?? '')?.[1];

export async function exportCrawlLogic(supplier: string, button: HTMLButtonElement): Promise<void> {
  const label = button.textContent;
  button.disabled = true;
  button.textContent = '正在导出…';
  try {
    const reply = await requestFile(supplier);
    offer(await reply.blob(), nameIn(reply) ?? `crawl-logic-${supplier}.json`);
    services.notice('采集规则已导出');
  } finally {
    button.disabled = false;
    button.textContent = label;
  }
}

function offer(file: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
  // The browser may still need the address when click() has returned, so it is released a second
  // later.
  setTimeout(() => URL.revokeObjectURL(link.href), addressLifeMs);
}
