import { $ } from '../dom';
import { insertMarkup } from '../later-markup';
import { type SettingsPane, services } from '../services';
import { state } from '../state';

interface PaneHeading {
  icon: string;
  title: string;
  description: string;
}

const database: PaneHeading = {
  icon: '库',
  title: '商品数据库',
  description: '连接门店主机并设置商品数据库访问权限。',
};

const headings: Partial<Record<string, PaneHeading>> = {
  profile: { icon: '设', title: '基础设置', description: '账号、这台设备和程序版本。' },
  system: database,
  catalog: { icon: '品', title: '商品设置', description: '商品分类、税率、单位和供应商。' },
  staff: { icon: '员', title: '设备与账号', description: '' },
  tutorial: {
    icon: '学',
    title: '教程',
    description: '从安装、数据库连接、角色、收银到远程修改，按真实页面逐步学习。',
  },
  crawler: { icon: '采', title: '价格采集', description: '选择供应商和采集时间，保存供应商账号。' },
  history: { icon: '录', title: '采集日志', description: '每次价格采集的时间、进度和结果。' },
} satisfies Record<SettingsPane, PaneHeading>;

/** Panes whose own cards say all that the heading would; it is still read aloud. */
const withoutHeading = new Set(['profile', 'system', 'catalog', 'staff', 'tutorial']);

/** The settings come with their first opening, or once the page stands. */
export function insertSettings(): void {
  if (!insertMarkup('settings')) return;
  // What they would show if they had been there from the start
  if (state.databaseAccess) services.renderDatabaseAccess(state.databaseAccess);
  services.renderOwnDatabaseStatus(state.dashboard);
  services.renderClientSurface();
  services.scopedCapabilityRuntime.apply();
}

/** Shows one pane of the settings panel, which several areas share. */
export function activateSettingsPanel(wanted: string): void {
  insertSettings();
  const pane = wanted === 'version' ? 'profile' : wanted;
  const heading = headings[pane] ?? database;
  setText('#settingsPaneIcon', heading.icon);
  setText('#settingsPaneTitle', heading.title);
  setText('#settingsPaneDescription', heading.description);
  $('#settingsPaneHeading')?.classList.toggle('visually-hidden', withoutHeading.has(pane));
  $('#catalogSettingsSubnav')?.classList.toggle('hidden', pane !== 'catalog');
  for (const element of document.querySelectorAll<HTMLElement>('[data-settings-pane]')) {
    const shown = element.dataset.settingsPane === pane;
    element.classList.toggle('hidden', !shown);
    element.hidden = !shown;
    element.setAttribute('aria-hidden', String(!shown));
  }
}

function setText(selector: string, text: string): void {
  const element = $(selector);
  if (element) element.textContent = text;
}
