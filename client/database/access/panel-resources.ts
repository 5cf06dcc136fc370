/*
 * Builds the list of databases that an account can reach, one item each, as markup for the caller
 * to insert. Each row first settles whether its database is the one saved as chosen; only that row
 * looks at the live connection in the shared state, while the others are described from their
 * record alone. The buttons for choosing and leaving appear only on active databases and carry the
 * database's id in data attributes.
 */
import type { DatabaseAccessData, DatabaseResource } from '../../../contract/database';
import { html, type Markup, rawHtml } from '../../core/dom';
import { state } from '../../core/state';
import { preciseTime } from '../../ui/dates/time-format';
import { icon } from '../../ui/look/icons';
import { count } from '../../ui/numbers/amounts';
import { isActiveResource } from '../chosen/mode';
import { savedResourceId } from '../chosen/resource';
import { databaseAccessStatusLabel, databasePermissionGrid } from '../chosen/rights';
import { isPresentConnection } from '../page-facts';
import type { DatabaseConnectionState } from '../services';

/** The databases that this account may use, and which of them this device works with. */

/** The connection, where it leads to the chosen database. That of this computer's own sales software names none. */
function connectionTo({ id }: DatabaseResource): DatabaseConnectionState | null {
  const { databaseConnection: connection } = state;
  // Null here makes the chip say that it is waiting, instead of showing the state of a connection
  // that belongs to another database.
  return connection?.mode === 'local' || isPresentConnection(id) ? connection : null;
}

/**
 * The connection mode is asked only for the current database. For the rest, direct access is
 * merely announced as possible, and that takes both an address and lan_ready being true.
 */
function routeText(resource: DatabaseResource, isCurrent: boolean): string {
  if (isCurrent && state.databaseConnection?.mode === 'lan') return '正在使用局域网直连';
  return resource.lan_url && resource.lan_ready === true ? '可用局域网直连' : '通过互联网连接';
}

function productCount({ product_count: products }: Partial<DatabaseResource>): string {
  // Undefined and null differ: a missing count reads as unknown, while null goes through ?? 0 and
  // is shown as 0 件商品.
  return products === undefined ? '商品数量未知' : `${count(Number(products ?? 0))} 件商品`;
}

function connectionChip(connection: DatabaseConnectionState | null): Markup {
  const mode = connection?.mode || 'waiting';
  // Any mode other than unavailable and waiting counts as working, so lan, remote and local all
  // get the check mark. A null connection has become waiting one line earlier.
  const tone = mode === 'unavailable' ? 'bad' : mode === 'waiting' ? 'wait' : 'ok';
  const sign = { bad: 'close', wait: 'history', ok: 'check' } as const;
  return html`<span class="state ${tone}" data-connection-mode="${mode}">${rawHtml(icon(sign[tone]))}${
    connection?.label || '等待连接'
  }</span>`;
}

/**
 * The current database shows a mark where the others have the button for choosing. On the computer
 * that hosts the database there is no button for leaving at all; elsewhere an owner reads 解除绑定 and
 * anybody else 断开, both with the same attribute.
 */
function actions(resource: DatabaseResource, isCurrent: boolean, isHost: boolean): Markup {
  const choose = isCurrent
    ? html`<span class="database-resource-chosen">${rawHtml(icon('check', 'small'))}当前使用</span>`
    : html`<button class="key" type="button" data-database-choose="${resource.id}">使用此数据库</button>`;
  const leave =
    !isHost &&
    html`<button class="key bare" type="button" data-database-leave="${resource.id}">${
      resource.is_owner ? '解除绑定' : '断开'
    }</button>`;
  return html`<div class="database-access-actions">${choose}${leave}</div>`;
}

function resourceRow(resource: DatabaseResource, isHost: boolean): Markup {
  const status = resource.access_status || 'pending';
  // Ids are compared as strings, because the saved one is a string and the record's may not be.
  const isCurrent = savedResourceId() === String(resource.id);
  const connection = isCurrent ? connectionTo(resource) : null;
  const name = resource.name || resource.database_name || '商品数据库';
  const shop = resource.shop_name || '未填写门店名称';
  // Absent facts stay in the list as empty values and are filtered out when the line is joined.
  const facts = [
    resource.computer_name && `在 ${resource.computer_name} 上`,
    productCount(resource),
    routeText(resource, isCurrent),
    resource.updated_at && preciseTime(resource.updated_at),
  ];
  // The shop's name is left out where the database's name already contains it: 二店仓库 of the shop 二店
  // shows no second line. The reason of a connection can appear only on the current row, since
  // connection is null on the others.
  return html`<li class="database-access-item ${status} ${isCurrent && 'is-current'}">
    <div class="database-resource-head">
      <p><b>${name}</b>${!name.includes(shop) && html`<small>${shop}</small>`}</p>
      <p class="database-resource-states">
        <span class="state plain">${databaseAccessStatusLabel(status)}</span>${isCurrent && connectionChip(connection)}
      </p>
    </div>
    ${databasePermissionGrid(resource)}
    <p class="note">${facts.filter(Boolean).join(' · ')}</p>
    ${connection?.reason && html`<p class="database-resource-reason ${connection.mode === 'unavailable' && 'is-broken'}">${connection.reason}</p>`}
    ${isActiveResource(resource) && actions(resource, isCurrent, isHost)}
  </li>`;
}

/**
 * A missing list and an empty one get the same invitation to enter a code or set up a database.
 */
export function resourceRows({ resources }: Partial<DatabaseAccessData>, isHost: boolean): Markup {
  if (!resources?.length) {
    return html`<li class="database-access-none">还没有可用的商品数据库。请输入店主给您的授权码，或在店里的电脑上建立一个。</li>`;
  }
  return html`${resources.map((resource) => resourceRow(resource, isHost))}`;
}
