import type { StaffLoginContext, StaffSession } from '../../../contract/staff-page';
import { onlyInStore, staffModules, staffPaths } from '../../../contract/staff-page';
import { $ } from '../../core/dom';
import { startLabelPrinting } from './labels';
import { clearMessages } from './message';
import { emptyProducts } from './products/card';
import { isModuleOpen, requireSamePerson, staff, staffRequest } from './session';
import { labelsKey, showStaffView, staffModuleKey } from './views';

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

/** Shows what the person may use, and nothing else. */
export function applyStaffSession(session: StaffSession, checkPerson: () => void): void {
  checkPerson();
  staff.token = session.token;
  staff.operator = session.operator_id;
  staff.permissions = session.permissions ?? [];
  staff.moduleVisibility = session.module_visibility ?? {};
  $('#staffIdentity')?.replaceChildren(identityLine());
  clearMessages();
  $('#staffCard')?.setAttribute('hidden', '');
  $('#staffSession')?.removeAttribute('hidden');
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
  const isOutside = !hasProducts && staff.permissions.includes('product_lan_view');
  const whyNot = isOutside ? onlyInStore : texts.noLookUp;
  $('#staffWorkbenchStatus')?.replaceChildren(canLookUp ? texts.canLookUp : whyNot);
  $('#staffRetry')?.toggleAttribute('hidden', !isOutside);
  showStaffView('products', staffModuleKey('products'));
}

export function resetStaffView(): void {
  showStaffView(null);
  labelsKey()?.setAttribute('hidden', '');
  $('#staffModuleStatus')?.replaceChildren();
  $('#staffModuleContent')?.replaceChildren();
  $('#staffWorkbench')?.setAttribute('hidden', '');
  emptyProducts();
}
