import { peoplePaths, type RegisterCreation, type TeamPeopleList } from '../../../contract/people';
import { html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { createTeamField, type TeamField } from '../fields/field';
import { nameLength } from '../fields/field-rules';
import type { CreatorHost } from './creator-host';
import { tillRecordNote } from './device-labels';

interface RegisterForm {
  readonly element: HTMLElement;
  readonly firstField: TeamField;
  /** Every device of the till stands at a register already, or there is none. */
  readonly isBlocked: boolean;
  /** Answers whether the register was made; fails as the request does. */
  submit(): Promise<boolean>;
}

const incomplete = '请填写收银台名称并选择收银设备。';

/** A place at the till for a device that has none. Sent twice for the same device, it is the same place. */
export function createRegisterForm(host: CreatorHost, list: TeamPeopleList): RegisterForm {
  const free = list.cashier_devices.filter(({ register_id }) => !register_id);
  const name = createTeamField('display_name', '收银台名称（必填）', {
    required: true,
    maxLength: nameLength,
    placeholder: '例如：Caja 2',
    emptyProblem: '请填写收银台名称',
  });
  const device = createTeamField('device_id', '使用的收银设备', {
    required: true,
    choices: [['', '请选择'], ...free.map(({ id, display_name }) => [id, display_name || '未命名设备'] as const)],
    emptyProblem: '请选择收银设备',
  });

  const element = document.createElement('div');
  element.className = 'team-creator-form';
  const hint = free.length ? '只列出还没有收银台的收银设备。' : '每台收银设备都已有收银台，请先添加收银设备。';
  setHtml(
    element,
    html`<h4>添加收银台 Caja</h4><p class="note">${tillRecordNote}</p><p class="note">${hint}</p><div class="team-creator-fields"></div>`,
  );
  element.querySelector('div')?.append(name.element, device.element);

  const submit = async (): Promise<boolean> => {
    const missing = [name, device].filter((field) => field.check());
    missing[0]?.control.focus();
    if (missing.length) {
      host.tell(incomplete);
      return false;
    }
    const body: RegisterCreation = {
      store_id: host.storeId,
      device_id: device.control.value,
      display_name: name.control.value,
    };
    try {
      await host.request(peoplePaths.registers, body);
    } catch (error) {
      throw new Error(
        `${(errorMessage(error) || '收银台没有保存').replace(/[。.]$/, '')}。填写的内容已保留，可以再按“保存收银台”。`,
      );
    }
    return true;
  };
  return { element, firstField: name, isBlocked: free.length === 0, submit };
}
