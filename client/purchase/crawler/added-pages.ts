import { type CustomCrawler, crawlerPaths } from '../../../contract/crawlers';
import { $, html, setHtml } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { presentShop } from '../present-shop';
import { customCrawlerCard } from './card-markup';

/** Web pages that the shop has added itself, each with a rule that says where the prices stand. */

const input = (id: string): HTMLInputElement | null => $<HTMLInputElement>(`#${id}`);
const textOf = (id: string): string => input(id)?.value.trim() ?? '';
const fileOf = (id: string): File | undefined => input(id)?.files?.[0];
const fields = ['customCrawlerName', 'customCrawlerUrl', 'customCrawlerLogo', 'customCrawlerRule'];

/** The browser gives away a file only as it was when it was chosen, and a refused rule is often mended at once. */
async function contentOf(file: File): Promise<File> {
  try {
    return new File([await file.arrayBuffer()], file.name, { type: file.type });
  } catch (cause) {
    throw new Error(`“${file.name}”刚刚改过或移走了，请重新选择一次。`, { cause });
  }
}

async function pageInForm(): Promise<FormData> {
  const [name, address] = [textOf('customCrawlerName'), textOf('customCrawlerUrl')];
  const [rule, logo] = [fileOf('customCrawlerRule'), fileOf('customCrawlerLogo')];
  if (!name || !address || !rule) throw new Error('请填写网页名称和网页地址，并选择采集规则。');
  if (!/^https?:\/\//i.test(address)) throw new Error('网页地址必须以 http:// 或 https:// 开头。');
  const form = new FormData();
  form.append('name', name);
  form.append('url', address);
  form.append('rule', await contentOf(rule), rule.name);
  if (logo) form.append('logo', await contentOf(logo), logo.name);
  return form;
}

export async function addCustomCrawlerSource(): Promise<void> {
  const button = $<HTMLButtonElement>('#addCustomCrawler');
  if (!button || button.disabled) return;
  button.disabled = true;
  try {
    await services.api(crawlerPaths.customCrawlers, { method: 'POST', body: await pageInForm() });
    for (const id of fields) {
      const field = input(id);
      if (field) field.value = '';
    }
    showFileNames();
    services.notice('网页已添加，可以立即采集');
    // The panel itself says when it can't be read.
    await services.loadSchedules().catch(() => {});
  } catch (error) {
    showFailure(error);
  } finally {
    button.disabled = false;
  }
}

/** The field itself is unseen: its own words are in the browser's language. */
export function showFileNames(): void {
  for (const place of document.querySelectorAll<HTMLElement>('[data-file-name]')) {
    const file = fileOf(place.dataset.fileName ?? '');
    place.textContent = file?.name ?? place.dataset.prompt ?? '';
    place.classList.toggle('hint', !file);
  }
}

export async function removeCustomCrawler(id: string, title: string): Promise<void> {
  const confirmed = await services.showVarnoConfirm({
    icon: '删',
    title: `删除“${title}”？`,
    message: '它的采集规则和定时会一起删除，已经采集的价格会保留。',
    confirmText: '确认删除',
    focusCancel: true,
  });
  if (!confirmed) return;
  try {
    await services.api(`${crawlerPaths.customCrawlers}/${encodeURIComponent(id)}`, { method: 'DELETE' });
    services.notice('网页已删除');
  } finally {
    // It may be gone, and only the answer lost. The panel itself says when it can't be read.
    await services.loadSchedules().catch(() => {});
  }
}

let shopShown = '';

/** Cards that are there already stay as the user has opened and filled them. */
export function showCustomCrawlers(pages: readonly CustomCrawler[]): void {
  const list = $('#customCrawlerList');
  if (!list) return;
  const shop = presentShop();
  // Each shop numbers its pages from 1.
  if (shop !== shopShown) list.replaceChildren();
  shopShown = shop;
  const known = new Map(
    [...list.querySelectorAll<HTMLElement>('[data-added-page]')].map((card) => [card.dataset.addedPage, card]),
  );
  if (pages.length === 0) setHtml(list, html`<p class="note">尚未添加自定义网页</p>`);
  else list.replaceChildren(...pages.map((page) => known.get(page.id) ?? cardOf(page)));
}

function cardOf(page: CustomCrawler): Element {
  const template = document.createElement('template');
  setHtml(template, customCrawlerCard(page));
  return template.content.firstElementChild ?? template;
}
