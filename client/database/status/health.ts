/*
 * Sums up the connection as a title and a detail line for the database page. `healthOf` chooses
 * both by the wire state it is given, and fills them from the chosen database, the connection and
 * any catalogue failure; `renderDatabaseHealth` writes them and puts the state itself into
 * `data-health`.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { selectedDatabaseResource } from '../chosen/resource';
import { currentCatalogFailure } from '../page-facts';
import type { ConnectionMode } from '../services';
import type { WireState } from './surface-status';

/** The database page begins with what people open it for: whether all is well, and what to do when it isn't. */

const ways: Partial<Record<ConnectionMode, string>> = {
  lan: '店内直连',
  remote: '通过互联网',
  local: '在这台电脑上',
};

interface Health {
  title: string;
  detail: string;
}

function healthOf(wire: WireState): Health {
  const connection = state.databaseConnection;
  const database = selectedDatabaseResource();
  if (wire === 'pending') return { title: '正在连接商品数据库…', detail: database?.shop_name ?? '' };
  if (wire === 'connected') {
    const products = database && `${count(Number(database.product_count ?? 0))} 件商品`;
    const facts = [database?.shop_name, connection && ways[connection.mode], products];
    // Unknown parts drop out together with their separator, for example a mode without an entry in
    // `ways`.
    return { title: '一切正常', detail: facts.filter(Boolean).join(' · ') };
  }
  // The catalogue's own message goes before the connection's reason, and general advice fills in
  // when both are empty.
  const reason = currentCatalogFailure()?.message || connection?.reason || '请检查网络后重试。';
  // The connection's label becomes the title only while no database is chosen.
  return { title: (!database && connection?.label) || '连不上商品数据库', detail: reason };
}

export function renderDatabaseHealth(wire: WireState): void {
  const { title, detail } = healthOf(wire);
  $('#databaseHealth')?.setAttribute('data-health', wire);
  setOptionalTextContent('databaseHealthTitle', title);
  setOptionalTextContent('databaseHealthDetail', detail);
}
