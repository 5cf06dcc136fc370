/*
 * Holds what follows from a job or a permission: labels, details, the next free staff number and
 * the permissions open to a kind of person. The jobs and permissions themselves come from the
 * contract, so the lists here grow with it.
 */
import {
  cashierPermissions,
  type FeaturePermission,
  type FeaturePermissionEntry,
  featurePermissions,
  type JobDetail,
  type JobKey,
  jobs,
} from '../../contract/people';
import type { Person } from './people';

export type CreatableJob = keyof typeof jobs;
export const creatableJobs = Object.keys(jobs) as CreatableJob[];

/**
 * The register is added whichever jobs are offered, though it is no job that a person can be
 * given.
 */
export const jobDetails = (offered: readonly CreatableJob[]): Partial<Record<JobKey | 'register', JobDetail>> => ({
  ...Object.fromEntries(offered.map((job) => [job, jobs[job]])),
  register: { label: '收银台', spanish: 'Caja', start: '1' },
});

export const jobLabels = (offered: readonly CreatableJob[]): Partial<Record<JobKey, string>> =>
  Object.fromEntries(offered.map((job) => [job, jobs[job].label]));

/** Numbers of people who have left stay theirs: old sales and labels name them. */
export function freeStaffNumber(people: readonly Person[], job: CreatableJob): string {
  // Taken from everybody passed in, not just from those of this job, so no two people share a
  // number even when the numbers of two jobs meet.
  const taken = new Set(people.map(({ staff_number }) => staff_number));
  // The first gap is used: with a start of 2001 and 2001 and 2003 taken, the result is 2002.
  let number = Number(jobs[job].start);
  while (taken.has(String(number))) number += 1;
  return String(number);
}

/**
 * As a full Record, this stops compiling when the contract gains a permission that has no label
 * here.
 */
const permissionLabels: Record<FeaturePermission, string> = {
  product_lan_view: '店内查看商品',
  product_lan_modify: '店内修改商品',
  product_internet_view: '互联网查看商品',
  product_internet_modify: '互联网修改商品',
  print_labels: '打印标签',
  cashier: '收银',
  cashier_discount: '收银改价和折扣',
  cashier_delete: '收银删除商品',
  purchase_analysis: '采购分析',
  sales_management: '销售管理',
  product_risk: '避雷',
  exchange_rate: '汇率',
  calendar: '日历',
  team: '团队',
};
export const permissionLabel = (permission: FeaturePermission): string => permissionLabels[permission];

/**
 * Without an object type it gives the full catalogue; for a cashier device just the cashier
 * permissions.
 */
export const permissionCatalog = (
  objectType?: Person['object_type'],
): { permission_code: FeaturePermission; label: string }[] =>
  permissionsFor(objectType).map(
    (permission_code): FeaturePermissionEntry => ({
      permission_code,
      label: permissionLabels[permission_code],
    }),
  );

/** A device that signs in at the till does nothing else. */
export const permissionsFor = (objectType?: Person['object_type']): readonly FeaturePermission[] =>
  objectType === 'cashier_device' ? cashierPermissions : featurePermissions;
