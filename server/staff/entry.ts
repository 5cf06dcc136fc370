import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import type { StaffActivation, StaffDeviceReply } from '../../contract/staff-page';
import type { Id } from '../../contract/values';
import { fingerprint, hashPassword, isPassword, newToken } from '../core/passwords';
import { readNewPassword } from '../core/registration';
import { findResource } from '../database/grants';
import { conflict, invalidInput, Refusal } from '../requests/errors';
import type { Fields } from '../requests/input';
import { redeemCode } from '../team/codes';
import { findPerson, findPersonByAccount, type Person } from '../team/people';
import { deviceNumber, findDevice, type StaffDevice } from '../team/records';
import { openedFields } from './sealed-requests';
import { endSessionsOf, requireWelcome } from './sessions';

/** How a device opens to one of the staff: once by a code from the owner, from then on by her own password. */

type Device = Pick<StaffDevice, 'device_key' | 'device_name' | 'device_info'>;

/** An unknown account takes as long as a wrong password. */
const nobody = hashPassword('nobody');

/** The code makes the password that comes with it, and this device hers; an earlier one is shut. */
export async function enterByCode(request: FastifyRequest): Promise<StaffDeviceReply> {
  const { db, now, strangers } = request.server.shop;
  const fields = await openedFields(request);
  const account = readAccount(fields);
  const password = readNewPassword(fields, 'password', account);
  const code = fields.text('code', { pattern: /^[a-z]{4}\d{4}$/i, message: codeForm }).toUpperCase();
  const device = readDevice(fields);

  const person = findPersonByAccount(db, account);
  return strangers.staffCode({ address: request.ip, account: person?.id ?? account }, async () => {
    const passwordHash = await hashPassword(password);
    const isEarlier = await isPassword(password, person?.password_hash ?? (await nobody));
    const enter = db.transaction((): StaffDeviceReply => {
      // Sent again after its answer was lost, the code is used up, and the person is who she says.
      const isRepeated = isEarlier && person !== undefined && isDeviceOf(db, person, device);
      if (!person || !(redeem(db, person.id, code, now()) || isRepeated)) throw wrongCode();
      requireWelcome(request, person);
      if (!isRepeated)
        db.prepare('UPDATE people SET password_hash = ?, activated_at = coalesce(activated_at, ?) WHERE id = ?').run(
          passwordHash,
          now(),
          person.id,
        );
      return openDevice(db, person, device, now());
    });
    return enter.immediate();
  });
}

export async function enterByPassword(request: FastifyRequest): Promise<StaffDeviceReply> {
  const { db, now } = request.server.shop;
  const fields = await openedFields(request);
  const account = readAccount(fields);
  const device = readDevice(fields);
  const known = findPersonByAccount(db, account);
  const isOwn = known !== undefined && isDeviceOf(db, known, device);
  const ownDevice = isOwn ? device.device_key : undefined;
  const person = await recognise(request, { account, person: known, ownDevice }, fields.secret('password'));
  // Whoever has found out a password still lacks the device.
  if (findDevice(db, person.id) && !isDeviceOf(db, person, device)) throw conflict(otherDevice, 'OTHER_DEVICE');
  requireWelcome(request, person);
  return openDevice(db, person, device, now());
}

const isDeviceOf = (db: Database, { id }: Person, { device_key }: Device): boolean =>
  findDevice(db, id)?.device_key === device_key;

interface Claim {
  account: string;
  /** Whose it is, if there is such an account. */
  person: Person | undefined;
  /** Set where she works at the device that asks. */
  ownDevice: string | undefined;
}

/** The person whose password this is, or a refusal that doesn't say whether there is such an account. */
export async function recognise(
  { ip, server: { shop } }: FastifyRequest,
  { account, person, ownDevice }: Claim,
  password: string,
): Promise<Person> {
  return shop.strangers.password({ address: ip, account: person?.id ?? account, knownDevice: ownDevice }, async () => {
    const isRight = await isPassword(password, person?.password_hash ?? (await nobody));
    // A code may have set another one meanwhile.
    const present = person && findPerson(shop.db, person.id);
    if (isRight && present?.password_hash && present.password_hash === person?.password_hash) return present;
    throw new Refusal(400, { detail: wrongPassword, code: 'WRONG_CREDENTIALS', field: 'password' });
  });
}

/** People needn't know by which name the owner calls the code that he gave them. */
const redeem = (db: Database, personId: Id, code: string, now: number): boolean =>
  redeemCode(db, personId, 'activation', code, now) || redeemCode(db, personId, 'reset', code, now);

const codeForm = '授权码须为前四位英文字母、后四位数字，例如 ABCD1234';
const wrongPassword = '账号或密码不正确。第一次使用时，请先用店主给您的授权码激活。';
const otherDevice = '您的账号在另一台设备上使用。要换到这台设备，请向店主要一个重置码。';
const wrongCode = () => invalidInput('授权码或重置码不正确，或者已经失效。请核对账号，或向店主要一个新的。', 'code');

const readAccount = (fields: Fields<keyof StaffActivation>): string =>
  fields.text('account', { pattern: /^\d{10}$/, message: '请输入完整的十位账号。' });

function readDevice(fields: Fields<keyof StaffActivation>): Device {
  return {
    device_key: fields.text('device_key', { max: 128, message: '无法识别当前设备，请重新打开柏砚。' }),
    device_name: fields.keptText('device_name', 120),
    device_info: fields.keptText('device_info'),
  };
}

/** Whatever knew the device's earlier token is shut out, and so is a session that somebody left open. */
function openDevice(db: Database, person: Person, device: Device, now: number): StaffDeviceReply {
  const device_token = newToken();
  db.prepare(
    `INSERT OR REPLACE INTO staff_devices (person_id, device_key, device_name, device_info, token_hash, bound_at)
     VALUES (@id, @device_key, @device_name, @device_info, @token, @now)`,
  ).run({ ...device, id: person.id, token: fingerprint(device_token), now });
  endSessionsOf(db, person.id);
  const store_id: Id = findResource(db, person.resource_id)?.store_id ?? '';
  return { device_id: deviceNumber(device.device_key), store_id, device_token };
}
