import type { ScaleTrackingSettings } from '../../../contract/scale-labels';

/** What the large key does: film labels, set the shop up, try again, or say why neither is possible. */
interface ScaleEntry {
  readonly mode: 'retry' | 'setup' | 'blocked' | 'scan';
  readonly label: string;
  readonly message: string;
}

const startLabel = '扫描标签';

export function scanEntry(settings: ScaleTrackingSettings | null): ScaleEntry {
  if (!settings) return { mode: 'retry', label: '▣ 电子秤标签扫描', message: '' };
  const may = (right: 'manage' | 'scan') => settings.permissions.includes(right);
  if (!settings.configured && may('manage')) return { mode: 'setup', label: startLabel, message: '' };
  if (!settings.configured) return blocked('本店还没有设置电子秤标签，请店主或有管理权限的人先设置。');
  if (!may('scan')) return blocked('您没有扫描标签的权限，请店主在“设置”里开通。');
  return { mode: 'scan', label: startLabel, message: '' };
}

const blocked = (message: string): ScaleEntry => ({ mode: 'blocked', label: startLabel, message });
