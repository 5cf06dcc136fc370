/*
 * Turns the codes of a record into the words on its card: job, state and what is open. Names from
 * the loaded list come first and built-in ones fill the gaps. An unknown state or missing
 * permissions are said to be unchecked rather than guessed.
 */
import {
  type FeaturePermission,
  type JobKey,
  jobs,
  type TeamPeopleList,
  type TeamPersonRecord,
} from '../../../contract/people';

/** What the card of a person or a device says in words. */

const pending = '待核对';

const labelOf = (job: JobKey): string => {
  if (job === 'owner') return '店主';
  // As the shop's older program called them.
  if (job === 'stock' || job === 'stock_clerk') return jobs.stocker.label;
  // A record may carry a job that this table doesn't have, hence the general word at the end.
  return jobs[job]?.label ?? '店内人员';
};

/**
 * An empty label in the list counts as missing too.
 */
export function jobLabel(person: TeamPersonRecord, list: Partial<TeamPeopleList>): string {
  if (person.object_type === 'cashier_device') return '收银设备';
  return list.job_options?.[person.job_key] || labelOf(person.job_key);
}

type StatusWords = Partial<Record<string, string>>;
/**
 * A state is looked up in the table of its own kind: 'suspended' is known for a person, but on a
 * device it reads as `pending`.
 */
const deviceStatuses: StatusWords = { active: '启用', disabled: '停用', deleted: '已停用' };
const personStatuses: StatusWords = {
  active: '在职',
  disabled: '已停用',
  suspended: '已停用',
  revoked: '已撤销',
  deleted: '已离职',
  departed: '已离职',
};

export const statusLabel = ({ object_type, status }: TeamPersonRecord): string =>
  (object_type === 'cashier_device' ? deviceStatuses : personStatuses)[status] ?? pending;

const networks = [
  { key: 'lan', label: '局域网', rights: ['product_lan_view', 'product_lan_modify'] },
  { key: 'internet', label: '互联网', rights: ['product_internet_view', 'product_internet_modify'] },
] as const;
/**
 * In the order of `rights` above, first viewing and then changing; `permissionRows` pairs the two
 * by index.
 */
const rightLabels = ['查看商品', '修改商品'];

interface PermissionRow {
  key: 'lan' | 'internet' | 'features';
  label: string;
  text: string;
  /** Nothing is open there, or nobody knows. */
  isEmpty: boolean;
}

export function permissionRows(
  { feature_permissions: held }: TeamPersonRecord,
  { feature_permission_catalog: catalog = [] }: Partial<TeamPeopleList>,
  readOnly: boolean,
): PermissionRow[] {
  const unknown = readOnly ? '权限待核对' : '点击展开核对权限';
  // Only a missing list ends here. An empty one goes on and gives '未开放' in both rows.
  if (!held) return networks.map(({ key, label }) => ({ key, label, text: unknown, isEmpty: true }));
  const holds = (code: FeaturePermission): boolean => held.includes(code);
  const rows: PermissionRow[] = networks.map(({ key, label, rights }) => {
    const text = rightLabels.filter((_, index) => rights[index] && holds(rights[index])).join('、');
    return { key, label, text: text || '未开放', isEmpty: !text };
  });
  // The catalog decides the order and the names, so a right it doesn't list isn't shown. Product
  // rights are skipped, as the network rows have told them.
  const features = catalog.filter(({ permission_code: code }) => !code.startsWith('product_') && holds(code));
  const text = features.map(({ label }) => label).join('、');
  // The feature row is left out when empty, while the network rows are there in any case.
  return text ? [...rows, { key: 'features', label: '功能', text, isEmpty: false }] : rows;
}
