import type { DatabaseAccessData } from '../../../contract/database';
import type { ConnectionTrigger } from '../../database/services';
import { connectionErrorText } from '../connection-errors';
import { areaReady } from '../later-areas';
import { services } from '../services';
import { state } from '../state';

declare module '../services' {
  interface Services {
    /** Like `openTeam`. */
    openManagement(target?: ManagementTarget | 'staff' | 'account' | 'version' | (string & {})): Promise<void>;
  }
}

declare module '../state' {
  interface AppState {
    /** Which page of the settings is open; null while another area is. */
    managementTarget?: ManagementTarget | null;
  }
}

interface SettingsPage {
  /** Absent where the page has a panel of its own name, beside that of the settings. */
  heading?: PaneHeading;
  load(): unknown;
}

interface PaneHeading {
  icon: string;
  title: string;
  description: string;
  /** Otherwise it is only read aloud: the page's own cards say as much. */
  isShown?: true;
}

/**
 * The pages of the settings. A new one has its entry here, and in `pages/app/` its tab (`subtabs.html`) and its markup
 * (`settings.html`).
 */
const managementPages = {
  profile: {
    heading: { icon: '设', title: '基础设置', description: '账号、这台设备和程序版本。' },
    load: loadProfile,
  },
  system: {
    heading: {
      icon: '库',
      title: '商品数据库',
      description: '连接门店主机并设置商品数据库访问权限。',
    },
    load: loadDatabase,
  },
  catalog: {
    heading: { icon: '品', title: '商品设置', description: '商品分类、税率、单位和供应商。' },
    load: () => Promise.all([areaReady('catalogue-settings'), databaseAccessFor('settings-catalog')]),
  },
  referenceSources: { load: () => services.loadReferenceSources() },
  tutorial: {
    heading: {
      icon: '学',
      title: '教程',
      description: '从安装、数据库连接、角色、收银到远程修改，按真实页面逐步学习。',
    },
    load: loadTutorial,
  },
} satisfies Record<string, SettingsPage>;

export type ManagementTarget = keyof typeof managementPages;
const isManagementTarget = (page: string): page is ManagementTarget => Object.hasOwn(managementPages, page);

/** Of the team and of the purchase area, which show them in the same panel. */
const pagesOfOthers = {
  staff: {
    heading: { icon: '员', title: '设备与账号', description: '' },
    load: () => services.loadStaffWorkspace(),
  },
  crawler: {
    heading: { icon: '采', title: '价格采集', description: '选择供应商和采集时间，保存供应商账号。', isShown: true },
    load: () => Promise.all([services.loadSchedules(), services.loadSavedSupplierIdentities()]),
  },
  history: {
    heading: { icon: '录', title: '采集日志', description: '每次价格采集的时间、进度和结果。', isShown: true },
    load: () => services.loadRuns(),
  },
} satisfies Record<string, SettingsPage>;

export const settingsPages: Partial<Record<string, SettingsPage>> = { ...managementPages, ...pagesOfOthers };

export const headingOf = (page: string): PaneHeading => settingsPages[page]?.heading ?? managementPages.system.heading;

/** The panel that shows the page: the one of the settings, or its own. */
export const panelOf = (page: string): string => (settingsPages[page]?.heading ? 'settings' : page);

/** The page that opens when any text is asked for. */
export function managementTarget(wanted: string): ManagementTarget {
  if (wanted === 'account' || wanted === 'version') return 'profile';
  return isManagementTarget(wanted) ? wanted : 'system';
}

/** Without a connection the bar above says what is wrong; the page's own settings are there all the same. */
async function loadProfile(): Promise<void> {
  try {
    await Promise.all([services.loadAccount(), services.loadAccountTerminals(), services.loadClientVersionInfo()]);
  } catch (error) {
    if (!window.LumatraOffline?.isOffline) throw error;
  }
  if (state.managementTarget === 'profile') services.activateSettingsPanel('profile');
}

async function loadDatabase(): Promise<void> {
  // On the phone it closes the first card: later it would do so under the user's finger.
  areaReady('storage').catch(() => {});
  services.renderAndroidProductBackup();
  if (state.databaseAccess) services.renderDatabaseAccess(state.databaseAccess);
  services.loadAccount().catch((error: unknown) => {
    services.notice(`账号资料读取失败：${connectionErrorText(error)}`, true);
  });
  const access = await databaseAccessFor('settings-system');
  if (access && state.managementTarget === 'system') services.renderDatabaseAccess(access);
  await services.readChangedCounts();
}

async function loadTutorial(): Promise<void> {
  await areaReady('tutorial');
  if (state.managementTarget === 'tutorial') window.VarnoTutorial?.activatePage();
}

/** A page opens without a connection too: the top bar says what is wrong with it. */
export async function databaseAccessFor(trigger: ConnectionTrigger): Promise<DatabaseAccessData | null | undefined> {
  try {
    return await services.loadDatabaseAccess({ trigger });
  } catch {
    return null;
  }
}
