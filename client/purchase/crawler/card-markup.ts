/*
 * Builds the markup of the crawler cards, for wholesalers and for pages that a shop has added.
 * Both kinds pass a badge and a body to one common frame, so heading, toggle and run button are
 * alike. The result and gist places hold no reading yet: latest-runs.ts finds them later by their
 * data attributes, which carry the supplier's key. Nothing here touches the document; the callers
 * put the markup in.
 */
import { type CustomCrawler, crawlerPaths } from '../../../contract/crawlers';
import { html, type Markup, rawHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { scheduleArea } from '../crawler-schedules/editor';
import { isAccountSupplier, noResultOf, supplierCredentialFields, type WholesalerCard } from '../wholesalers';

interface CardParts {
  /**
   * Goes into the ids and data attributes by which the card is found again, so no two cards on the
   * page may share it.
   */
  key: string;
  title: string;
  badge: Markup;
  /** Its prices can be read. */
  isReadable: boolean;
  /** An added page's id. */
  pageId?: string;
  body: Markup;
}

const sign = (name: IconName): Markup => rawHtml(icon(name, 'small'));
/**
 * Spreading splits the title by code points, so a character made of two UTF-16 units isn't cut in
 * half. “vital” gives “V”.
 */
const initial = (title: string): Markup => html`${[...title].at(0)?.toUpperCase()}`;

/** Closed, it tells how the last reading went and when that was. */
function card({ key, title, badge, isReadable, pageId, body }: CardParts): Markup {
  // renderGists fills the empty gist, and takes a card without a data-run-supplier button for one
  // whose prices can't be read yet. data-added-page is what showCustomCrawlers looks for when it
  // keeps cards that are there already.
  return html`<section class="card crawler-card is-collapsed" aria-label="${title}" data-crawler-credential-card="${key}"${pageId && html` data-added-page="${pageId}"`}>
    <header>
      <button class="crawler-card-toggle" type="button" data-crawler-card-toggle aria-expanded="false" aria-label="展开 ${title}"
        aria-controls="crawlerCard-${key}" aria-describedby="crawlerGist-${key}">
        <span class="crawler-badge" aria-hidden="true">${badge}</span>
        <span class="crawler-card-name">
          <b data-crawler-card-title>${title}</b>
          <span class="crawler-gist" id="crawlerGist-${key}" data-crawler-gist="${key}"></span>
        </span>
        <span class="fold-toggle" aria-hidden="true">${sign('down')}</span>
      </button>
      ${isReadable && html`<button class="key" type="button" data-run-supplier="${key}">立即采集</button>`}
    </header>
    <div class="crawler-card-body" id="crawlerCard-${key}">${body}</div>
  </section>`;
}

/**
 * The words for “no result” stand here until showLatestRuns replaces them. The place is there from
 * the start because a screen reader announces changes within a live region it already knows.
 */
const result = (key: string): Markup =>
  html`<div class="crawler-result" data-crawler-result="${key}" aria-live="polite">${noResultOf(key)}</div>`;

/**
 * `further` puts another button beside the export button; an added page uses it for its removal.
 */
const exportRow = (key: string, note: string, further?: Markup): Markup =>
  html`<footer>
    <button class="key" type="button" data-export-crawl-logic="${key}">导出采集规则</button>${further}
    <span class="note">${note}</span>
  </footer>`;

/**
 * With noopener and noreferrer the opened site gets neither a handle on this window nor the
 * address it was opened from.
 */
const website = (address: string, text: string): Markup =>
  html`<a href="${address}" target="_blank" rel="noopener noreferrer">${text}</a>`;

export function wholesalerCard(wholesaler: WholesalerCard): Markup {
  const { key, title, note, status, branches, withoutSchedules, exportNote } = wholesaler;
  // It is the presence of `branches` that counts, not its length: an empty list still makes a
  // readable card. drawCards in panel.ts divides the cards by the same test, so the two must
  // change together.
  const isReadable = branches !== undefined;
  const body = html`
    <p class="crawler-status"><span${status.id && html` id="${status.id}"`}>${status.text}</span>${website(`${crawlerPaths.demoWebsites}/${key}`, '打开网站')}</p>
    ${account(wholesaler)}
    <p class="note">${note}</p>
    ${isReadable && result(key)}
    ${isReadable ? scheduleArea(key, branches) : html`<p class="note">${withoutSchedules}</p>`}
    ${exportRow(key, exportNote)}`;
  return card({ key, title, badge: initial(title), isReadable, body });
}

/**
 * Without `save` there is nothing to fill in but the choice of a branch, and that only where there
 * are branches.
 */
function account({ key, save, branches }: WholesalerCard): Markup {
  if (!save) {
    return html`${branches && runBranch(branches.label, branches.names)}`;
  }
  // The same answer chooses the fields and the reveal button: contact details contain no password
  // that could be shown. It also narrows `key` to those that credentialFields accepts.
  const reveals = isAccountSupplier(key);
  return html`<div class="crawler-fields">${reveals ? credentialFields(key) : contactFields}</div>
    <div class="crawler-keys">
      <button class="key" type="button" data-save-supplier="${key}">${save.button}</button>
      ${reveals && html`<button class="key" type="button" data-reveal-supplier="${key}">验证后查看密码</button>`}
    </div>
    <p class="crawler-test-result" data-login-test="${key}" role="status">${save.test}</p>`;
}

/** For reading at once; schedules have a choice of their own. */
const runBranch = (label: string, names: readonly string[]): Markup =>
  html`<div class="crawler-fields"><label class="field"><span class="cap">立即采集的${label}</span>
    <select class="box" data-run-branch>${names.map((name) => html`<option value="${name}">${branchTexts[name] ?? name}</option>`)}</select></label></div>`;

/**
 * Changes only what the user reads. The option's value remains the bare name, and a name that
 * isn't listed here is shown as it is.
 */
const branchTexts: Readonly<Record<string, string>> = {
  AMBA: 'AMBA（首都及周边）',
  Interior: 'Interior（其他地区）',
};

/**
 * `name` also makes the input's id, so “tax_id” becomes “crawler-tax_id”. The type “password”
 * switches autocomplete to “new-password” too, because browsers tend to disregard “off” for
 * passwords.
 */
interface Field {
  name: string;
  label: string;
  type: 'text' | 'email' | 'tel' | 'password';
}

/** Nothing of it may be filled in by the browser: these are accounts of other places. */
const field = ({ name, label, type }: Field): Markup =>
  html`<label class="field"><span class="cap">${label}</span>
    <input class="box" id="crawler-${name}" name="${name}" type="${type}" maxlength="200"
      autocomplete="${type === 'password' ? 'new-password' : 'off'}" autocapitalize="off" spellcheck="false"></label>`;

/**
 * `as const` keeps each type a literal; as a plain string it wouldn't fit Field.
 */
const identityLabels = {
  email: { label: '登录邮箱', type: 'email' },
  username: { label: '登录用户名', type: 'text' },
  phone: { label: '登录手机号', type: 'tel' },
} as const;

function credentialFields(key: keyof typeof supplierCredentialFields): Markup {
  // `key` is renamed because the parameter has that name already. It picks the row of labels:
  // “phone” gives a “tel” input with the label 登录手机号.
  const { identity, password, key: kind } = supplierCredentialFields[key];
  return html`${field({ name: identity, ...identityLabels[kind] })}
    ${field({ name: password, label: '登录密码', type: 'password' })}`;
}

/**
 * Built once, when the module loads, so it has to stand below `field`. Its ids are fixed, which
 * allows these fields in one card of the page only.
 */
const contactFields = html`${(
  [
    { name: 'name', label: 'Nombre y Apellido', type: 'text' },
    { name: 'tax_id', label: 'CUIT / DNI', type: 'text' },
    { name: 'phone', label: 'Teléfono', type: 'tel' },
    { name: 'email', label: 'Email', type: 'email' },
  ] as const
).map(field)}`;

/** A page that the shop has added itself. */
export function customCrawlerCard(page: CustomCrawler): Markup {
  // `id` serves removal and finding the card again; `supplier` is the key for results, schedules
  // and export, as with a wholesaler. They differ: id “1” may go with supplier “page-1”.
  const { id, supplier, name, url, url_label, has_logo, logo_url, collected_fields } = page;
  const remove = html`<button class="key" type="button" data-remove-crawler="${id}">${sign('trash')}删除网页</button>`;
  // An empty list of fields joins to an empty string, which is why `||` and not `??` leads to
  // 没有说明.
  const body = html`
    <p class="crawler-status">${website(url, url_label)}<span>采集：${collected_fields.join('、') || '没有说明'}</span></p>
    ${result(supplier)}
    ${scheduleArea(supplier)}
    ${exportRow(supplier, '只导出规则和定时，不包含商品数据', remove)}`;
  const badge = has_logo ? html`<img src="${logo_url}" alt="${name}">` : initial(name);
  return card({ key: supplier, title: name, badge, isReadable: true, pageId: id, body });
}
