/*
 * Draws the rights of a device per network as tick boxes or as a list to read, and reads the ticks
 * back into permission flags. The flag name in data-device-choice is the link between both
 * directions: markup writes it, while collect and linkRights look boxes up by it. The compact form
 * stands in a grant's card, the full one with help texts in the mounts that init fills.
 */
import type { DeviceGrantPermissions, DeviceGrantRecord } from '../../../contract/database';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import {
  choices,
  flagName,
  grantFlags,
  networks,
  rights,
  withImpliedRights,
} from '../../core/rights/device-permissions';
import { icon } from '../../ui/look/icons';
import type { GrantedRecord, GrantRights, MatrixOptions } from '../services';
import { roleField } from './shop-role';

/** The six rights as ticks, and as a table to read. */

const firstChoice = grantFlags((network, right) => network === 'lan' && right === 'read');

/**
 * Flags decide the ticks by name, so any object with the same flag names will do. Without flags
 * only reading on the lan network is ticked.
 */
export function markup(flags: GrantRights = firstChoice, options: MatrixOptions = {}): Markup {
  const { disabled = false, compact = false, remoteHint = false } = options;
  const rows = networks.map((network) => {
    const ticks = rights.map((right) => {
      const name = flagName(network.key, right.key);
      return html`<label class="device-permission-option tick">
        <input type="checkbox" data-device-choice="${name}" aria-label="${network.label}：${right.label}"
          ${flags[name] && rawHtml('checked')} ${disabled && rawHtml('disabled')}>
        <i aria-hidden="true">${rawHtml(icon('check'))}</i><span>${right.label}</span></label>`;
    });
    // Only the remote row can carry the hint, and the compact head leaves it out even when it is
    // asked for.
    const hint =
      remoteHint &&
      network.key === 'remote' &&
      html`<small class="device-permission-remote-hint">对方账号开通远程服务后生效</small>`;
    const head = compact
      ? html`<b class="device-permission-short">${network.label}</b>`
      : html`<div class="device-permission-network"><span aria-hidden="true">${network.icon}</span>
          <p><b>${network.label}</b><small>${network.description}</small>${hint}</p></div>`;
    return html`<div class="device-permission-row" role="group" aria-label="${network.label}">
      ${head}<div class="device-permission-options">${ticks}</div></div>`;
  });
  const help =
    !compact &&
    html`<p class="device-permission-help">允许编辑商品时，同时允许查看商品。全部不勾选时，对方领取后由您批准。</p>
      <p class="device-permission-boundary">权限只用于这个商品数据库，不会开放您的账号资料和其他门店。</p>`;
  return html`<div class="device-permission-matrix ${compact && 'device-permission-compact'}">${rows}${help}</div>`;
}

/**
 * A box that isn't found counts as unticked. The container should hold a single matrix, since
 * querySelector takes the first box of each name.
 */
export function collect(container: ParentNode): DeviceGrantPermissions {
  const isTicked = (name: string) =>
    container.querySelector<HTMLInputElement>(`[data-device-choice="${name}"]`)?.checked === true;
  // The implied rights are added here as well, so the result doesn't depend on linkRights having
  // run on the boxes.
  return withImpliedRights(grantFlags((network, right) => isTicked(flagName(network, right))));
}

/** A right to write without the right to read makes no sense, so the ticks follow one another. */
export function linkRights(tick: HTMLInputElement): void {
  // The name splits at the underscore: lan_write gives lan and write, with read as the partner. A
  // name with any other right has no partner and changes nothing.
  const [network, right] = (tick.dataset.deviceChoice ?? '').split('_');
  const other = right === 'write' ? 'read' : right === 'read' ? 'write' : null;
  // Ticking writes down to reading, unticking reads up to writing.
  if (!other || tick.checked !== (right === 'write')) return;
  // Searched within the tick's own matrix, because several cards on a page hold boxes of the same
  // name. Setting checked from code fires no change event, so the two boxes can't set each other
  // off in a loop.
  const linked = tick
    .closest('.device-permission-matrix')
    ?.querySelector<HTMLInputElement>(`[data-device-choice="${network}_${other}"]`);
  if (linked) linked.checked = tick.checked;
}

/**
 * Passing undefined for flags brings in the grant's own rights; the card does so as long as no
 * tick was changed.
 */
export function editor(grant: DeviceGrantRecord, flags: GrantRights = choices(grant), disabled = false): Markup {
  return html`<div class="device-permission-editor" data-device-permission-grant="${grant.id}">
    ${markup(flags, { compact: true, disabled })}
    ${!grant.network_permissions && html`<p class="device-permission-legacy">保存后仅保留勾选的商品与报表权限。</p>`}
  </div>`;
}

export function grid(grant: GrantedRecord): Markup {
  const flags = choices(grant);
  const cells = networks.flatMap((network) =>
    rights.map((right) => {
      // The lan network is open whatever the grant says. For the other, only an explicit false in
      // developer_remote_allowed closes it: a remote right that is ticked then reads as denied,
      // while a missing value leaves the flag to decide.
      const isOpen = network.key === 'lan' || grant.developer_remote_allowed !== false;
      const isAllowed = isOpen && flags[flagName(network.key, right.key)];
      return html`<li class="${isAllowed ? 'allowed' : 'denied'}">
        <span>${network.label} · ${right.label}</span><b>${isAllowed ? '允许' : '未允许'}</b></li>`;
    }),
  );
  return html`<ul class="permission-grid by-network">${cells}</ul>`;
}

/** Fills the places for a matrix, and for the role beside it, below the root, each once. */
export function init(root: ParentNode = document): void {
  // The mark is set before filling and the selector skips marked places, so calling init again
  // after new markup arrives keeps the choices already made in older ones.
  for (const mount of root.querySelectorAll<HTMLElement>('[data-shop-role-mount]:not([data-filled])')) {
    mount.dataset.filled = 'true';
    setHtml(mount, roleField());
  }
  for (const mount of root.querySelectorAll<HTMLElement>('[data-device-permission-mount]:not([data-filled])')) {
    mount.dataset.filled = 'true';
    setHtml(mount, markup(firstChoice, { remoteHint: mount.hasAttribute('data-remote-account-hint') }));
  }
}
