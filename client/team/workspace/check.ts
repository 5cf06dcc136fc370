import { peoplePaths, type StaffWorkspaceReply, type TeamPeopleList } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { html, setHtml } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { PeopleListOptions, StaffWorkspaceStore, TeamRequest } from '../services';
import { clearDeviceAddStatus, showDeviceAddStatus } from './add-card';
import { offerEnabling } from './enabling';
import { firstPeople, isStoreId, workspaceOfStore } from './reply';
import {
  areShown,
  beginCheck,
  checkGeneration,
  hasContent,
  isTeamHidden,
  lockPeople,
  peopleList,
  peopleScope,
  presentResourceId,
  releasePeople,
  rememberShown,
  setCheckingMark,
  setReading,
  setStatus,
  showPeople,
} from './view';

/** Finds the store behind the chosen database and shows who works there, or says why not. */

interface CheckOptions {
  /** Asks for the store that was found last time. */
  useStoreHint?: boolean;
  /** How often in a row the connection has changed under a check before this one. */
  changes?: number;
}

interface Check {
  readonly scope: string;
  /** False once a newer check began. */
  readonly isNewest: () => boolean;
  readonly isSameScope: () => boolean;
  /** People are on screen while it runs. */
  isShown: boolean;
}

const rightsCheck = '正在核对添加设备的权限…';
const unverified = '暂未核对到设备权限。';

/** Ends a check whose answers nobody can use any more; what becomes of it is decided where it is caught. */
class Outdated extends Error {}

function requireCurrent({ isNewest, isSameScope }: Check): void {
  if (!isNewest() || !isSameScope()) throw new Outdated();
}

export async function refreshStaffWorkspace(options: CheckOptions = {}): Promise<StaffWorkspaceStore | undefined> {
  beginCheck();
  const scope = services.teamPanelScope();
  const check: Check = {
    scope,
    isNewest: holdCurrent(checkGeneration),
    isSameScope: () => scope === services.teamPanelScope(),
    isShown: false,
  };
  try {
    showWhatIsKnown(check);
    await checkStaffWorkspaceConnection();
    requireCurrent(check);
    return await showWorkspace(check, options.useStoreHint === true);
  } catch (error) {
    if (!check.isNewest()) return undefined;
    if (!check.isSameScope()) return await beginAnew(options);
    return showFailure(check, explained(error));
  } finally {
    if (check.isNewest()) {
      setCheckingMark('');
      setReading(false);
    }
  }
}

/** Whoever waits sees the people of a moment ago, or those that the phone has kept. */
function showWhatIsKnown(check: Check): void {
  setCheckingMark('');
  setReading(true);
  setStatus('正在读取当前门店设备…');
  check.isShown = areShown();
  if (!check.isShown) {
    releasePeople();
    check.isShown = showSavedPeople();
  }
  showPeople(check.isShown);
  lockPeople();
  if (check.isShown) tellBackgroundCheck();
  else if (isAndroidFullCatalogMode()) setStatus('当前未读到本机设备备份，正在读取电脑资料…');
  showDeviceAddStatus(rightsCheck, { state: 'checking' });
}

function showSavedPeople(): boolean {
  const list = peopleList();
  const isShown = list !== null && window.VarnoTeamBackup?.showPeople(list) === true;
  if (isShown) rememberShown();
  return isShown;
}

function tellBackgroundCheck(): void {
  setCheckingMark('正在后台核对…');
  setStatus('');
}

async function checkStaffWorkspaceConnection(): Promise<void> {
  if (!isAndroidFullCatalogMode()) {
    // Opened at once, the page doesn't know its databases yet.
    await services.loadDatabaseAccess(state.databaseAccess ? {} : { trigger: 'staff-initialization' });
  } else if (!services.databaseConnectionReadyForReuse()) {
    await services.loadDatabaseAccess({ force: true, trigger: 'device-management' });
  }
}

async function showWorkspace(check: Check, useStoreHint: boolean): Promise<StaffWorkspaceStore | undefined> {
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const resourceId = presentResourceId();
  if (!check.isShown && resource && isAndroidFullCatalogMode()) {
    // The connection may have brought back the right to read what the phone has kept.
    check.isShown = showSavedPeople();
    if (check.isShown) tellBackgroundCheck();
    showPeople(check.isShown);
  }
  showDeviceAddStatus(rightsCheck, { state: 'checking' });
  if (!resource) return showWithoutStore(check);

  const workspace = await readWorkspace(resourceId, useStoreHint ? storeHint(check.scope, resourceId) : null);
  requireCurrent(check);
  if (String(workspace.resource_id) !== resourceId) throw new Error('收到的不是本店的资料，请重试。');
  if (workspace.state === 'not_enabled') {
    offerEnabling(workspace, resource);
    return undefined;
  }
  if (workspace.state !== 'ready' || !workspace.store_id) throw new Error('没有找到本店的人员资料，请重试。');
  return showStore(check, resourceId, workspace);
}

function ownPeople(): Pick<PeopleListOptions, 'scopeKey'> & { isCurrent: () => boolean } {
  return { scopeKey: peopleScope(), isCurrent: holdCurrent(peopleScope) };
}

async function showWithoutStore(check: Check): Promise<undefined> {
  if (isAndroidFullCatalogMode()) {
    const choose = '请先选择已授权的门店，再添加设备。';
    setStatus(choose);
    showDeviceAddStatus(choose, { retry: true });
    return;
  }
  releasePeople();
  const list = peopleList();
  if (list) await window.VarnoTeamPeople?.mountDraft(list, ownPeople());
  requireCurrent(check);
  rememberShown();
  clearDeviceAddStatus();
  showPeople(true);
  // The list says itself what it waits for.
  setStatus('');
}

const usesBackupView = (): boolean => isAndroidFullCatalogMode() && services.usingChosenDatabaseBackup();

/** The store that was found last time; the phone asks by its database, which it may have changed. */
function storeHint(scope: string, resourceId: string): Id | null {
  if (isAndroidFullCatalogMode()) return null;
  const verified = state.staffWorkspaceVerifiedStore;
  if (verified?.scopeKey === scope && verified.resourceId === resourceId) return verified.storeId;
  try {
    return window.VarnoTeamBackup?.cached('people')?.store_id ?? null;
  } catch {
    // A copy that can't be read only saves a question.
    return null;
  }
}

function readWorkspace(resourceId: string, hint: Id | null): Promise<StaffWorkspaceReply> {
  const read = async (): Promise<StaffWorkspaceReply> => {
    if (isStoreId(hint)) {
      const list = await services.teamPeopleApi<TeamPeopleList>(peoplePaths.stores + encodeURIComponent(hint));
      if (list.enabled !== false) return workspaceOfStore(list, hint, resourceId);
    }
    return services.teamPeopleApi<StaffWorkspaceReply>(peoplePaths.workspaces + encodeURIComponent(resourceId));
  };
  const backup = window.VarnoTeamBackup;
  return usesBackupView() || !backup ? read() : backup.contextRequest(read);
}

async function showStore(
  check: Check,
  resourceId: string,
  workspace: StaffWorkspaceReply,
): Promise<StaffWorkspaceStore> {
  const list = peopleList();
  const storeId = String(workspace.store_id);
  const people = firstPeople(workspace);
  const backup = usesBackupView() ? undefined : window.VarnoTeamBackup;
  const request: TeamRequest = (path, body) => services.teamPeopleApi(path, body);
  if (list) {
    await window.VarnoTeamPeople?.mount(list, {
      storeId,
      ...ownPeople(),
      api: backup?.peopleApi(request, resourceId, storeId) ?? request,
      initialData: people,
      getConnectionMode: () => state.databaseConnection?.mode ?? '',
    });
  }
  requireCurrent(check);
  rememberShown();
  const lacksDevices = people?.original_devices_sync === 'unavailable';
  if (people?.enabled && !lacksDevices) rememberPeople(people, storeId);
  clearDeviceAddStatus();
  showPeople(true);
  setStatus('');
  const verified = { scopeKey: check.scope, resourceId, storeId, checkedAt: Date.now(), lacksDevices };
  state.staffWorkspaceVerifiedStore = verified;
  return verified;
}

function rememberPeople(people: TeamPeopleList, storeId: Id): void {
  try {
    window.VarnoTeamBackup?.rememberPeople(people, storeId);
  } catch {
    // The list is on screen; only its copy on this device stays older.
  }
}

/** A page that has just opened finds its way to the store, its rights and its session one after another. */
const mostChanges = 5;

/** A connection that goes on changing is left to the user. */
function beginAnew({ useStoreHint, changes = 0 }: CheckOptions): Promise<StaffWorkspaceStore | undefined> | undefined {
  if (!areShown()) {
    releasePeople();
    showPeople(false);
  }
  if (changes < mostChanges) return refreshStaffWorkspace({ useStoreHint, changes: changes + 1 });
  showDeviceAddStatus('连接已变化，请重新核对设备权限。', { retry: true });
  setStatus('连接已变化，请点“刷新”重新核对。');
  return undefined;
}

/** The phone asks nobody while the shop's computer is away; what it then lacks is the line, not a chosen shop. */
function explained(error: unknown): unknown {
  const isAway = isAndroidFullCatalogMode() && state.databaseConnection?.mode === 'unavailable';
  return isAway && errorStatus(error) === 0 ? new Error('门店的电脑没有连上，这台手机上也没有人员备份。') : error;
}

/** A refusal takes the people away; a bad line leaves them to be read. */
function showFailure(check: Check, error: unknown): undefined {
  const status = errorStatus(error);
  const isRefused = status === 401 || status === 403;
  const message = connectionErrorText(error);
  if (isRefused) forgetCopies();
  state.staffWorkspaceVerifiedStore = null;
  if (!isRefused && check.isShown && hasContent()) {
    lockPeople();
    setStatus('门店还没有答复，现在只能查看。点“刷新”再试。');
    showDeviceAddStatus(message || unverified, { retry: true });
    return undefined;
  }
  releasePeople();
  if (status === 403) {
    const shop = services.selectedDatabaseResource(state.databaseAccess)?.name || '当前门店';
    showDeviceAddStatus('当前账号没有添加设备权限。');
    setHtml(peopleList(), html`<p class="note">当前账号不能管理${shop}。</p>`);
    showPeople(true);
    setStatus('店内人员由店主和店长管理。');
    return undefined;
  }
  setStatus(`没有读到店内人员：${message || unverified}`);
  showDeviceAddStatus(message || unverified, { retry: true });
  if (isTeamHidden()) return undefined;
  throw error;
}

function forgetCopies(): void {
  try {
    window.VarnoTeamBackup?.forget();
  } catch {
    // Without the right to them they aren't shown either.
  }
}
