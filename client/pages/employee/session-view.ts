import {
  noModuleAccess,
  onlyInStore,
  onlyOutsideStore,
  type StaffLoginContext,
  type StaffSession,
  staffModules,
  staffPaths,
} from '../../../contract/staff-page';
import { $ } from '../../core/dom';
import { errorStatus } from '../../core/requests/error';
import { startLabelPrinting } from './labels';
import { clearMessages, reportStaffError } from './message';
import { emptyProducts } from './products/card';
import { holdPerson, isModuleOpen, requireSamePerson, staff, staffRequest } from './session';
import { isShownViewClosed, labelsKey, showStaffView, staffModuleKey } from './views';

const texts = {
  canLookUp: '扫码或输入条码，查看价格。',
  noLookUp: '商品查询还没有开通。需要时请联系店主。',
};

export async function loadLoginContext(): Promise<void> {
  const checkPerson = requireSamePerson();
  const context = await staffRequest<StaffLoginContext>(staffPaths.loginContext);
  checkPerson();
  applyLoginContext(context);
}

export function applyLoginContext(context: StaffLoginContext): void {
  staff.roleLabels = context.role_labels;
  staff.people = context.people;
  staff.loginRevision = context.login_revision;
  staff.storeName = context.store_name ?? '';
  $('#staffConnection')?.removeAttribute('hidden');
}

function identityLine(): string {
  const person = staff.people.find(({ id }) => id === staff.operator);
  return [staff.storeName, person?.display_name ?? '', (person && staff.roleLabels[person.role]) || '员工'].join(' · ');
}

/** An element may name several permissions: one of them is enough. */
function applyPermissions(): void {
  for (const element of document.querySelectorAll<HTMLElement>('[data-staff-permission]')) {
    const wanted = element.dataset.staffPermission?.split(' ') ?? [];
    element.hidden = !wanted.some((permission) => staff.permissions.includes(permission));
  }
}

export function applyStaffSession(session: StaffSession, checkPerson: () => void): void {
  checkPerson();
  staff.token = session.token;
  staff.operator = session.operator_id;
  $('#staffIdentity')?.replaceChildren(identityLine());
  clearMessages();
  $('#staffCard')?.setAttribute('hidden', '');
  $('#staffSession')?.removeAttribute('hidden');
  showOpenParts(session);
  showStaffView('products', staffModuleKey('products'));
}

/** Shows what the person may use, and nothing else. */
function showOpenParts(session: StaffSession): void {
  staff.permissions = session.permissions ?? [];
  staff.moduleVisibility = session.module_visibility ?? {};
  applyPermissions();
  for (const module of staffModules) staffModuleKey(module)?.toggleAttribute('hidden', !isModuleOpen(module));

  const supports = (...paths: string[]) => paths.every((path) => session.supported_paths?.includes(path));
  const hasProducts = session.workbench_enabled === true && isModuleOpen('products');
  const canPrint = hasProducts && staff.permissions.includes('print_labels') && supports(staffPaths.labels);
  const canLookUp = hasProducts && supports(staffPaths.lookup, staffPaths.search);
  labelsKey()?.toggleAttribute('hidden', !canPrint);
  if (canPrint) startLabelPrinting();
  else window.VarnoLabelPrinting?.leave();
  $('#staffPrintProduct')?.toggleAttribute('hidden', !canPrint);
  $('#staffWorkbench')?.toggleAttribute('hidden', !canLookUp);
  const whyNot = hasProducts ? texts.noLookUp : whyNoProducts();
  $('#staffWorkbenchStatus')?.replaceChildren(canLookUp ? texts.canLookUp : whyNot);
  $('#staffRetry')?.toggleAttribute('hidden', canLookUp || whyNot !== onlyInStore);
}

/** Open where she isn't, or not at all. */
function whyNoProducts(): string {
  if (staff.permissions.includes('product_lan_view')) return onlyInStore;
  return staff.permissions.includes('product_internet_view') ? onlyOutsideStore : texts.noLookUp;
}

/** Raised by every reading: an earlier one that took longer knows less. */
let readings = 0;

/**
 * The owner gives and takes rights while the page stays open for days. What is shown and typed stays, unless that very
 * part was closed.
 */
export async function readRightsAnew(): Promise<void> {
  if (staff.token === null) return;
  const mine = ++readings;
  const isSamePerson = holdPerson();
  try {
    const session = await staffRequest<StaffSession>(staffPaths.resume);
    if (mine !== readings) return;
    showOpenParts(withProductsElsewhere(session));
    if (!isShownViewClosed()) return;
    showStaffView('products', staffModuleKey('products'));
    reportStaffError(new Error(noModuleAccess));
  } catch (error) {
    // She asked for nothing, and a phone that has just been woken up often has no line yet.
    if (errorStatus(error) === 403) reportStaffError(error, isSamePerson);
  }
}

/**
 * It finds the shop's Wi-Fi a moment later, too. Products that are open there, or only outside, stay on the page: each
 * question is judged by where it comes from.
 */
function withProductsElsewhere(session: StaffSession): StaffSession {
  const { module_visibility = {}, permissions = [] } = session;
  const isElsewhere = permissions.includes('product_lan_view') || permissions.includes('product_internet_view');
  if (module_visibility.products || !isModuleOpen('products') || !isElsewhere) return session;
  return {
    ...session,
    workbench_enabled: true,
    permissions: [...staff.permissions],
    module_visibility: { ...module_visibility, products: true },
  };
}

export function resetStaffView(): void {
  showStaffView(null);
  labelsKey()?.setAttribute('hidden', '');
  $('#staffModuleStatus')?.replaceChildren();
  $('#staffModuleContent')?.replaceChildren();
  $('#staffWorkbench')?.setAttribute('hidden', '');
  emptyProducts();
}
