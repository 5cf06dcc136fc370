/*
 * Drives the registration form in a browser against scripted answers and checks the requests,
 * messages and focus that result. openRegistration brings up the form, fillIn enters a valid set
 * of values with the changes a test asks for, and the returned login tells what was sent. Effects
 * that depend on replies or on the dialog's closing come later than the action, hence the
 * vi.waitFor around them. Several tests hold back or swap answers midway to force a particular
 * order of events.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { corePaths } from '../../../contract/core';
import { element } from '../../ui/page-under-test';
import { type Answer, type LoginUnderTest, message, openLoginPage, refused, unreachable } from './login-under-test';

const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
const districts = '/georef/api/departamentos';
const available = { available: true, occupied: false, message: '用户名可以使用' };
/**
 * The keys are element ids, which put relies on. Province and district are missing here because
 * fillIn has to set them in order.
 */
const entries = {
  username: 'ana1',
  password: 'secreto-1',
  confirm_password: 'secreto-1',
  cuit: '20123456786',
  legal_name: 'Ana S.A.',
  address_detail: 'San Martín 1',
};

/**
 * Answers given by a test override the defaults of the same path. The status reply sets georef_url
 * to "/georef", so the district request becomes "/georef/api/departamentos" and meets a scripted
 * answer.
 */
async function openRegistration(answers: Record<string, Answer> = {}): Promise<LoginUnderTest> {
  const login = await openLoginPage(
    {
      [`${corePaths.usernames}ANA1`]: available,
      [districts]: { departamentos: [{ nombre: 'Capital' }, { nombre: 'Colón' }] },
      ...answers,
    },
    { status: { georef_url: '/georef' } },
  );
  await userEvent.click(element('#registerButton'));
  return login;
}

/**
 * Assigning a value fires no event, so the one that the page listens for is sent by hand: "change"
 * for a select, "input" for the rest.
 */
function put(id: string, value: string): void {
  const entry = field(id);
  entry.value = value;
  entry.dispatchEvent(new Event(entry instanceof HTMLSelectElement ? 'change' : 'input', { bubbles: true }));
}

/**
 * The province comes first because its change loads the districts, and the district select stays
 * disabled until they arrive. An empty partido skips that wait, for tests in which the list can't
 * be loaded.
 */
async function fillIn(change: Record<string, string> = {}, partido = 'Colón'): Promise<void> {
  for (const [id, value] of Object.entries({ ...entries, ...change })) put(id, value);
  put('provincia', 'Córdoba');
  if (!partido) return;
  await vi.waitFor(() => expect(field('partido').disabled).toBe(false));
  put('partido', partido);
}

// A remembered identifier would otherwise fill in the username of the next test.
beforeEach(() => {
  localStorage.clear();
});

test('a registration goes out once with its fields tidied, and ends at the sign-in with the new number', async () => {
  const login = await openRegistration({ [corePaths.register]: { username: 'ANA1', user_number: '100777' } });
  await fillIn({ wechat_id: 'ana微信😀_1', phone_number: '11 4444-5555' });
  // Two clicks without an await between them: the second comes while the first submission is still
  // under way and must not send another request.
  element('#submitButton').click();
  element('#submitButton').click();
  await vi.waitFor(() => expect(element('#authTitle').textContent).toBe('登录柏砚'));
  expect(login.sent.filter((request) => request === 'POST /api/auth/register')).toHaveLength(1);
  // The username goes out in capitals, the phone number "11 4444-5555" as bare digits and the
  // WeChat id without its Chinese characters and emoji. The repeated password stays out of the
  // body.
  expect(login.bodyOf(corePaths.register)).toEqual({
    username: 'ANA1',
    password: 'secreto-1',
    cuit: '20123456786',
    legal_name: 'Ana S.A.',
    provincia: 'Córdoba',
    partido: 'Colón',
    address_detail: 'San Martín 1',
    wechat_id: 'ana_1',
    phone_number: '1144445555',
  });
  expect(field('username').value).toBe('100777');
  expect(message()).toContain('100777\n您的用户名：ANA1');
  expect(document.activeElement?.id).toBe('password');
});

test('without the address service the registration goes out without a district', async () => {
  const login = await openRegistration({
    [districts]: unreachable,
    [corePaths.register]: { username: 'ANA1', user_number: '100777' },
  });
  await fillIn({}, '');
  await vi.waitFor(() => expect(element('#partido').textContent).toBe('县/区读取失败，可以不选'));
  await userEvent.click(element('#submitButton'));
  // A district select that is still disabled is sent as an empty string.
  await vi.waitFor(() => expect(login.bodyOf(corePaths.register).partido).toBe(''));
});

// The district request waits for the status reply, since that may name another address for the
// service. The province is chosen while the reply is held back; a request sent too early would go
// to the default address and miss the scripted answer.
test('who has chosen a province before the server answers is offered the districts that it knows', async () => {
  let answer = (_: Response): void => {};
  const opening = openLoginPage({
    [corePaths.authStatus]: () => new Promise((resolve) => (answer = resolve)),
    [districts]: { departamentos: [{ nombre: 'Colón' }] },
  });
  await userEvent.click(element('#registerButton'));
  put('provincia', 'Córdoba');
  answer(Response.json({ has_accounts: true, georef_url: '/georef' }));
  await opening;
  // The text joins the placeholder option and the one district.
  await vi.waitFor(() => expect(element('#partido').textContent).toBe('请选择Colón'));
});

test('only the districts of the province chosen last are offered', async () => {
  const answers: ((reply: Response) => void)[] = [];
  await openRegistration({ [districts]: () => new Promise((resolve) => answers.push(resolve)) });
  put('provincia', 'Córdoba');
  put('provincia', 'Salta');
  // Each request leaves only after the status has been awaited, so both resolvers have to be there
  // before they are used.
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  // Salta is answered first and Córdoba after it. The late reply belongs to an older sequence
  // number and must not replace "Cafayate".
  answers[1]?.(Response.json({ departamentos: [{ nombre: 'Cafayate' }] }));
  answers[0]?.(Response.json({ departamentos: [{ nombre: 'Colón' }] }));
  const partido = element<HTMLSelectElement>('#partido');
  await vi.waitFor(() => expect(partido.disabled).toBe(false));
  expect([...partido.options].map((option) => option.value)).toEqual(['', 'Cafayate']);
});

// Each row gives the entries to change, the message expected in the dialog and the id of the field
// that gets the focus afterwards.
test.each([
  ['a missing field', { username: '' }, '请填写用户名。', 'username'],
  ['a wrong tax number', { cuit: '20123456785' }, 'CUIT（税号）不正确，请核对', 'cuit'],
  ['two passwords', { confirm_password: 'secreto-2' }, '两次输入的密码不一致', 'confirm_password'],
  ['a taken name', { username: 'luis' }, '用户名已被占用', 'username'],
])('%s is explained in a dialog that leads back to the field', async (_, change, message, target) => {
  const login = await openRegistration({
    [`${corePaths.usernames}LUIS`]: { available: false, occupied: true, message: '用户名已被占用' },
  });
  await fillIn(change);
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(element('#authErrorMessage').textContent).toBe(message));
  expect(login.sent).not.toContain('POST /api/auth/register');
  await userEvent.click(element('#authErrorClose'));
  await vi.waitFor(() => expect(document.activeElement?.id).toBe(target));
  expect(document.activeElement?.getAttribute('aria-invalid')).toBe('true');
});

test('everything that is missing is marked at once, each until it is filled in', async () => {
  await openRegistration();
  put('legal_name', 'Ana S.A.');
  await userEvent.click(element('#submitButton'));
  const marked = (): string[] => [...document.querySelectorAll('[aria-invalid="true"]')].map(({ id }) => id);
  // In document order, as querySelectorAll returns them. The company name is filled in above, and
  // district, WeChat id and phone number may stay empty.
  const missing = ['username', 'password', 'confirm_password', 'cuit', 'provincia', 'address_detail'];
  expect(marked()).toEqual(missing);
  expect(element('#provinciaNotice').textContent).toBe('请填写省。');
  put('address_detail', 'San Martín 1');
  expect(marked()).toEqual(missing.slice(0, -1));
});

test('what the server refuses leads back to the field that its words name', async () => {
  const login = await openRegistration();
  // Somebody else was quicker.
  login.answer(corePaths.register, () => {
    // The name turns taken only when the registration arrives. Until then the check calls it free,
    // so the form does get submitted and the refusal comes from the server.
    login.answer(`${corePaths.usernames}ANA1`, { available: false, occupied: true, message: '用户名已被占用' });
    return refused(409, '用户名已被占用');
  });
  await fillIn();
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(element('#authErrorMessage').textContent).toBe('用户名已被占用'));
  expect(window.VarnoNativeBack?.consume(), 'the back key closes the dialog').toBe(true);
  await vi.waitFor(() => expect(document.activeElement?.id).toBe('username'));
  expect(field('password').value).toBe('secreto-1');
});

// Neither outcome tells whether the account was created. The page asks about the username again,
// finds it taken and offers the sign-in with name and password still filled in.
test.each([
  ['nothing', unreachable],
  ['only a gateway', () => refused(504, '')],
])('who hears %s of his registration can try at once whether the account is his', async (_, answer) => {
  const login = await openRegistration();
  login.answer(corePaths.register, () => {
    login.answer(`${corePaths.usernames}ANA1`, { available: false, occupied: true, message: '用户名已被占用' });
    return answer();
  });
  await fillIn();
  await userEvent.click(element('#submitButton'));
  await vi.waitFor(() => expect(message()).toContain('“ANA1”现在已有账号，可能就是刚才注册的'));
  expect(element('#authTitle').textContent).toBe('登录柏砚');
  expect([field('username').value, field('password').value]).toEqual(['ANA1', 'secreto-1']);
  // Turning back to the registration must not lose what was entered there.
  await userEvent.click(element('#registerButton'));
  expect(field('legal_name').value).toBe('Ana S.A.');
});

test('a Chinese name can be composed letter by letter', async () => {
  await openRegistration({ [corePaths.usernames + encodeURIComponent('张三')]: available });
  const username = field('username');
  const compose = (value: string): void => {
    username.value = value;
    // Rewriting the field during composition would disturb the input method, so "zhang" has to
    // stay in small letters until compositionend. Only the finished name has a scripted
    // availability answer.
    username.dispatchEvent(new InputEvent('input', { isComposing: true, bubbles: true }));
  };
  username.dispatchEvent(new CompositionEvent('compositionstart'));
  compose('zhang');
  expect(username.value).toBe('zhang');
  compose('张三');
  username.dispatchEvent(new CompositionEvent('compositionend'));
  await vi.waitFor(() => expect(element('#usernameAvailability').textContent).toBe('用户名可以使用'));
});

test('the tax number is written with its hyphens while it is typed', async () => {
  await openRegistration();
  // Seven digits of eleven are there, so four are missing.
  put('cuit', '2012345');
  expect(field('cuit').value).toBe('20-12345');
  expect(element('#cuitNotice').textContent).toBe('CUIT（税号）还差4位');
  // Twelve digits: the field keeps the first eleven, yet the message still reports the surplus.
  put('cuit', '20-12345678-67');
  expect(field('cuit').value).toBe('20-12345678-6');
  expect(element('#cuitNotice').textContent).toBe('CUIT（税号）只有 11 位数字');
});
