import { type ShopRole, shopRoles } from '../../../contract/database';
import { html, type Markup, rawHtml } from '../../core/dom';

/** What another account is in the owner's shop. It belongs to the account, so the cards of all its devices show the same. */

const labels: Readonly<Record<ShopRole, string>> = {
  external: '外部账号',
  employee: '店员 · 可以收银',
  manager: '店长',
};

/** For who works in the shop. */
export const roleName = (role: ShopRole): string => (role === 'external' ? '' : role === 'manager' ? '店长' : '店员');

export function roleField(present: ShopRole = 'external', chosen = present, disabled = false): Markup {
  const options = shopRoles.map(
    (role) => html`<option value="${role}" ${role === chosen && rawHtml('selected')}>${labels[role]}</option>`,
  );
  return html`<label class="field">
    <span class="cap">在本店的身份</span>
    <select class="box" name="staff_role" data-shop-role="${present}" ${disabled && rawHtml('disabled')}>${options}</select>
    <span class="sub">店员和店长登录自己的账号就能打开收银，并在店内查看商品；店长还能管理店内人员。对此账号的所有设备有效。</span>
  </label>`;
}

const choiceIn = (container: ParentNode): HTMLSelectElement | null => container.querySelector('[data-shop-role]');

export const chosenRole = (container: ParentNode): ShopRole | undefined =>
  shopRoles.find((role) => role === choiceIn(container)?.value);

/** Undefined while it is left as it was: another card of the account may have changed it since. */
export function changedRole(container: ParentNode): ShopRole | undefined {
  const chosen = chosenRole(container);
  return chosen === choiceIn(container)?.dataset.shopRole ? undefined : chosen;
}
