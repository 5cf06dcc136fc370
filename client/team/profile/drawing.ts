/*
 * Builds the parts of an enabled profile from one record, whose rights and activation state decide
 * which keys and notes appear. Each draw makes the form and the permissions anew and hands them to
 * the keys that edit and save. The two code tools are made once and passed into accountTools, so
 * that a code on show survives a reload; a tool that isn't drawn is told to forget its code.
 */
import type { PersonProfileRecord } from '../../../contract/people';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { activationWords, type CodeTool, createCodeTool, resetWords } from './codes';
import { exportProfile } from './export';
import { createIdentityForm, type IdentityForm } from './identity';
import { isCashierDevice, isOwner, type ProfilePanel, part } from './panel';
import { createPermissions, type PermissionsBlock } from './permissions';
import { exportableFields } from './save-rules';
import { saveProfile } from './saving';
import { createStatusButton } from './status';

const missing = '—';

interface ProfileDrawing {
  /** The parts of an enabled profile, from top to bottom. */
  draw(profile: PersonProfileRecord): HTMLElement[];
  forget(): void;
}

export function createProfileDrawing(panel: ProfilePanel, reloadFresh: () => Promise<void>): ProfileDrawing {
  const activation = createCodeTool(panel, activationWords);
  const reset = createCodeTool(panel, resetWords);
  return {
    draw(profile) {
      const form = createIdentityForm(panel, profile);
      // Null without the right to manage, and then actions leaves out the key for saving too.
      const permissions = profile.can_manage ? createPermissions(panel, profile) : null;
      return [
        introduction(panel, profile),
        facts(panel, profile),
        part('div', 'team-profile-tools', ...accountTools(panel, profile, form, activation, reset)),
        form.element,
        ...(permissions ? [permissions.element] : []),
        actions(panel, profile, form, permissions, reloadFresh),
      ];
    },
    forget() {
      activation.forget();
      reset.forget();
    },
  };
}

const introduction = ({ person }: ProfilePanel, profile: PersonProfileRecord): HTMLElement =>
  part(
    'p',
    'team-profile-note',
    isCashierDevice(person, profile)
      ? '这是收银台设备账号，收银员在收银界面另外选择。'
      : '本人用这个账号登录自己的设备，只看得到您开放的功能。',
  );

function facts({ person }: ProfilePanel, { login_account, activation }: PersonProfileRecord): HTMLElement {
  // False or null unless the account is activated and has a time, which makes the entry below show
  // the dash.
  const activated = activation.state === 'activated' && activation.activated_at;
  // The first value that isn't empty wins: a bound device without a name shows 已绑定.
  const entries = [
    ['账号', login_account || person.login_account || missing],
    ['账号激活时间', activated ? displayInquiryUpdateDate(activated) : missing],
    ['绑定设备', activation.device_name || (activation.bound ? '已绑定' : '还没有绑定')],
  ];
  return part(
    'div',
    'team-profile-facts',
    ...entries.map(([label = '', value = '']) => part('p', '', part('small', '', label), part('strong', '', value))),
  );
}

const waiting = {
  device: '设备还没有激活，密码在激活时设置。',
  person: '还没有激活，密码由本人在激活时设置。',
};
const codeOnItsWay = '授权码已经生成，还没有用来激活。重新生成后，原来的码作废。';

function accountTools(
  panel: ProfilePanel,
  profile: PersonProfileRecord,
  form: IdentityForm,
  activation: CodeTool,
  reset: CodeTool,
): HTMLElement[] {
  const { person } = panel;
  const { state } = profile.activation;
  const isDevice = isCashierDevice(person, profile);
  const tools: HTMLElement[] = [];
  // Exactly ten digits: 1234567890 takes codes, 123456789 doesn't, nor does the owner's account.
  const takesCodes = /^\d{10}$/.test(person.login_account) && !isOwner(person, profile);
  if (profile.activation_supported && profile.can_activate && takesCodes) {
    tools.push(activation.draw(person.login_account, state));
  } else {
    // A code from an earlier drawing could otherwise come back once the key is allowed again.
    activation.forget();
  }
  if (profile.can_reset && state === 'activated') {
    // Drawn without the state: 'activated' is about the account here, but the tool would take it
    // as the end of the reset code and show 密码重置码已经用过 in place of a fresh one.
    tools.push(reset.draw(person.login_account));
  } else {
    reset.forget();
    // Other states get no note here; the activation tool, where it is drawn, has its own words for
    // 'expired', 'revoked' and 'claiming'.
    if (profile.can_edit && (state === 'not_activated' || state === 'issued')) {
      const text = state === 'issued' ? codeOnItsWay : isDevice ? waiting.device : waiting.person;
      tools.push(part('p', 'team-profile-note team-profile-password-status', text));
    }
  }
  if (profile.can_manage) {
    tools.push(panel.button(isDevice ? '编辑设备资料' : '编辑资料', form.edit), createStatusButton(panel, profile));
  }
  return tools;
}

function actions(
  panel: ProfilePanel,
  profile: PersonProfileRecord,
  form: IdentityForm,
  permissions: PermissionsBlock | null,
  reloadFresh: () => Promise<void>,
): HTMLElement {
  const keys = [panel.button('重新加载', reloadFresh, 'bare')];
  // unshift puts saving ahead of reloading, and exporting comes last.
  if (permissions) keys.unshift(panel.button('保存资料', () => saveProfile(panel, profile, form, permissions), 'main'));
  if (exportableFields(profile).length > 0) {
    keys.push(panel.button('导出已允许字段', () => exportProfile(panel, profile), 'bare'));
  }
  return part('div', 'team-profile-actions', ...keys);
}
