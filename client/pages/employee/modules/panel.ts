/*
 * Opens what a key of the module bar stands for. The till gives a message, the products have a
 * view of their own, and the rest is read from the server into one shared panel, as people, as a
 * list or as a single record. Since that panel is shared, a reading carries a check of whether it
 * is still the current one and asks it again after waiting, before it writes.
 */
import {
  modulePaths,
  noModuleAccess,
  type StaffAppRequest,
  type StaffModule,
  type StaffTeamList,
  staffPaths,
} from '../../../../contract/staff-page';
import { connectionErrorText, isAbortError } from '../../../core/connection-errors';
import { $, setHtml } from '../../../core/dom';
import { clearMessages, failed, reportStaffError, tellStaff } from '../message';
import { holdPerson, isModuleOpen, staff, staffRequest } from '../session';
import { showStaffView, staffModuleKey } from '../views';
import { entriesOf, entryList, record } from './entries';
import { renderTeamModule } from './team';

/** What a key of the module bar opens. */

const titles: Partial<Record<StaffModule, string>> = {
  purchase_analysis: '采购分析',
  sales_management: '销售管理',
  product_risk: '避雷',
  exchange_rate: '汇率',
  calendar: '日历',
  team: '团队',
};
const texts = {
  loading: '正在读取…',
  loaded: '已从本店主机读取。',
  till: '这里的“收银”目前只作登记。要收银，请用店主的账号，或店主设为店员、店长的账号登录柏砚，再打开“收银”。',
};

const status = (): HTMLElement | null => $('#staffModuleStatus');

function tellModule(text: string): void {
  status()?.replaceChildren(text);
}

/** Raised by every opening: what an earlier one asked for doesn't come between. */
let openings = 0;

export async function openStaffModule(module: StaffModule): Promise<void> {
  if (!isModuleOpen(module)) {
    reportStaffError(new Error(noModuleAccess));
    return;
  }
  clearMessages();
  if (module === 'cashier') {
    tellStaff(texts.till);
    return;
  }
  if (module === 'products') {
    showStaffView('products', staffModuleKey('products'));
    $('#staffProducts')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    return;
  }
  await readModule(module);
}

async function readModule(module: StaffModule): Promise<void> {
  // Two quick openings get 1 and 2; when the reply to the first arrives, 1 no longer equals 2 and
  // it writes nothing. A change of person ends a reading in the same way.
  const mine = ++openings;
  const isSamePerson = holdPerson();
  const isCurrent = () => mine === openings && isSamePerson();
  const content = $('#staffModuleContent');
  $('#staffModuleTitle')?.replaceChildren(titles[module] ?? '功能');
  tellModule(texts.loading);
  // Emptied before the request, so the previous module's content never stands under the new title.
  content?.replaceChildren();
  showStaffView('module', staffModuleKey(module));
  try {
    if (module === 'team') await readTeam(content, isCurrent);
    else await readRecords(module, content, isCurrent);
  } catch (error) {
    // An outdated failure stays silent, or it would overwrite the status of the module opened
    // since.
    if (!isCurrent() || isAbortError(error)) return;
    const text = connectionErrorText(error) || failed;
    tellModule(text);
    // The owner has closed it since.
    if (text === noModuleAccess) staff.moduleVisibility = { ...staff.moduleVisibility, [module]: false };
    return;
  }
  if (!isCurrent()) return;
  tellModule(texts.loaded);
  $('#staffModule')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
}

async function readRecords(module: StaffModule, content: Element | null, isCurrent: () => boolean): Promise<void> {
  const request: StaffAppRequest = { method: 'GET', path: modulePaths[module] ?? '', query: {}, body: null };
  const reply = await staffRequest<unknown>(staffPaths.app, request);
  if (!isCurrent()) return;
  // An empty list is still a list and gets the line for no records; null alone leads to record().
  const entries = entriesOf(reply);
  setHtml(content, entries ? entryList(entries) : record(reply));
}

async function readTeam(content: Element | null, isCurrent: () => boolean): Promise<void> {
  const list = await staffRequest<StaffTeamList>(staffPaths.teamList, { search: '', job_key: '', status: '' });
  if (!content || !isCurrent()) return;
  // The same check goes along as isLive, so buttons of an older list notice that a newer opening
  // has replaced it.
  renderTeamModule(list, content, { isLive: isCurrent, tell: tellModule, reopen: () => openStaffModule('team') });
}
