import type { Dashboard, InquiryStore } from '../../../contract/database';
import { $, html, setHtml } from '../../core/dom';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readText } from '../../core/storage';
import { isPresentConnection } from '../page-facts';
import { availableInquiryStores, inquiryResourceForStore, inquiryStoreSource, listedStore } from './stores';

function inquiryStoreOptionLabel(store: InquiryStore): string {
  return String(store.label || store.name || '未命名门店').trim();
}

/** The connected store goes first, then this computer's own, then the one chosen last. */
function storeToShow(stores: InquiryStore[], previous: string): InquiryStore | undefined {
  const { databaseAccess: access, databaseConnection: connection } = state;
  const byDatabase = (id: unknown) =>
    stores.find((store) => String(store.database_resource_id ?? '') === String(id ?? ''));
  const remembered = readText('lumatraInquiryStore') || previous;
  return (
    byDatabase(connection?.resource_id) ??
    (access?.local_store_access ? byDatabase(access.local_resource_id) : undefined) ??
    stores.find((store) => String(store.id) === remembered) ??
    stores[0]
  );
}

function sortedStores(stores: InquiryStore[], userId: string): InquiryStore[] {
  const isOwn = (store: InquiryStore) => String(store.owner_user_id) === userId;
  const ownFirst = [...stores.filter(isOwn), ...stores.filter((store) => !isOwn(store))];
  return ownFirst.sort((one, other) => inquiryStoreSource(one, userId).order - inquiryStoreSource(other, userId).order);
}

export function renderStoreCatalogs(stores: InquiryStore[]): void {
  const selector = $<HTMLSelectElement>('#priceStoreSelect');
  if (selector) {
    const previous = selector.value;
    const userId = String(state.dashboard?.current_user?.id ?? '');
    const offered = sortedStores(availableInquiryStores(stores), userId);
    const groups = new Map<string, InquiryStore[]>();
    for (const store of offered) {
      const { group } = inquiryStoreSource(store, userId);
      groups.set(group, [...(groups.get(group) ?? []), store]);
    }
    const markup = [...groups].map(
      ([group, members]) =>
        html`<optgroup label="${group}">${members.map(
          (store) => html`<option value="${store.id}">${inquiryStoreOptionLabel(store)}</option>`,
        )}</optgroup>`,
    );
    setHtml(selector, html`${markup}`);
    const shown = storeToShow(offered, previous);
    if (shown) selector.value = String(shown.id);
  }
  updatePriceStoreSourceNote();
}

/** The inquiry shows the store of the database in use. What it lists of another one must not stay: the prices differ. */
export function showStores({ stores }: Dashboard): void {
  const before = chosenStoreId();
  services.renderStoreCatalogs(stores);
  if (before && chosenStoreId() !== before) $('#priceStoreSelect')?.dispatchEvent(new Event('change'));
}

function legacyNote(isOnline: boolean | undefined): string {
  if (isOnline === true) return '正在使用这台电脑上的收银软件数据库';
  if (isOnline === false) return '这台电脑上的收银软件数据库没有连接，请确认收银软件已启动';
  return '正在检查这台电脑上的收银软件数据库…';
}

function sourceNote(storeId: string): string {
  const legacy = services.localLegacyConnection(storeId);
  if (legacy) return legacyNote(legacy.connection_online);
  const store = listedStore(storeId);
  if (!store) return '还没有可以查询的门店';
  const resource = inquiryResourceForStore(store);
  if (!state.databaseAccess) return '';
  if (!resource) return '这家门店还没有连接商品数据库';
  const connection = state.databaseConnection;
  if (!connection || !isPresentConnection(resource.id)) return '这家门店的数据库还没有连接';
  if (connection.mode === 'unavailable') return `数据库未连接：${connection.reason || '请检查网络后重试'}`;
  return connection.mode === 'lan' || connection.mode === 'remote' ? '' : '这家门店的数据库暂时不能查询';
}

/** Says under the store selector why the chosen store can't be read; silent when it can. */
export function updatePriceStoreSourceNote(): void {
  const note = $('#priceStoreSourceNote');
  const selector = $<HTMLSelectElement>('#priceStoreSelect');
  if (!note || !selector) return;
  const text = sourceNote(selector.value);
  note.textContent = text;
  note.classList.toggle('hidden', text === '');
}
