/*
 * Makes the grant with which a till can check cashiers while it has no network. The grant is
 * signed, so that the server can recognise it when an opening made with it is handed in, and then
 * sealed for the key of one device. A fresh AES key encrypts the grant and the device's RSA key
 * wraps that key, since RSA of this size can't take a whole grant.
 */
import {
  constants,
  createCipheriv,
  createHash,
  createPublicKey,
  type KeyObject,
  publicEncrypt,
  randomBytes,
} from 'node:crypto';
import {
  longestOfflineGrant,
  type OfflineCashierGrant,
  type OfflineGrantEnvelope,
  offlineGrantKind,
  offlineGrantScheme,
} from '../../contract/offline-cashiers';
import { openShiftOfDevice, registerOfDevice, shiftRecord } from '../checkout/shifts';
import type { Till } from '../checkout/till';
import type { SigningKey } from '../database/signing-key';
import { invalidInput } from '../requests/errors';
import { allCashiers, openingCash } from './cashiers';
import { credentialOf } from './verifiers';

/** A till whose clock is a little slow would take a grant of this very moment for one of tomorrow. */
const clockAllowance = 300;

/** Who may open this till tomorrow morning without a network; nobody while the drawer is another account's. */
export function sealedGrant(
  till: Till,
  signer: SigningKey,
  offlineKey: string,
  now: number,
): OfflineGrantEnvelope | undefined {
  // Read first, so that a bad key is refused even where no grant would be given.
  const key = readDeviceKey(offlineKey);
  const shift = openShiftOfDevice(till);
  if (shift && shift.account_id !== till.accountId) return undefined;
  // The end is counted from this earlier moment too: a grant made at second 1,000,000 is dated
  // 999,700, and lasts 300 seconds less from now.
  const issued_at = Math.floor(now / 1000) - clockAllowance;
  const grant: OfflineCashierGrant = signer.sign({
    kind: offlineGrantKind,
    resource_id: till.resourceId,
    user_id: till.accountId,
    device_id: till.deviceId,
    store_id: till.storeId,
    register_code: registerOfDevice(till.db, till.deviceId),
    source: 'server',
    issued_at,
    expires_at: issued_at + longestOfflineGrant,
    opening_cash: openingCash(till),
    ...(shift ? { current_shift: shiftRecord(till, shift), current_cashier_id: shift.cashier_id } : {}),
    cashiers: allCashiers(till.db)
      .filter(({ disabled }) => !disabled)
      .flatMap((cashier) => credentialOf(cashier) ?? []),
  });
  return seal(grant, key);
}

interface DeviceKey {
  id: string;
  publicKey: KeyObject;
}

function readDeviceKey(spki: string): DeviceKey {
  // Node skips characters that aren't base64 instead of throwing, so it is `createPublicKey` that
  // turns damaged input away.
  const der = Buffer.from(spki, 'base64');
  try {
    const publicKey = createPublicKey({ key: der, format: 'der', type: 'spki' });
    // Keys of another length, or of a kind without a modulus, fall through to the same refusal as
    // unreadable ones.
    if (publicKey.asymmetricKeyDetails?.modulusLength === 2048)
      return { id: createHash('sha256').update(der).digest('hex'), publicKey };
  } catch {
    // refused below
  }
  throw invalidInput('这台设备的验证密钥不正确，请刷新页面后重试。', 'offline_key');
}

function seal(grant: OfflineCashierGrant, { id, publicKey }: DeviceKey): OfflineGrantEnvelope {
  // New for each grant: AES-GCM must not use a nonce twice with the same key.
  const [secret, nonce] = [randomBytes(32), randomBytes(12)];
  const cipher = createCipheriv('aes-256-gcm', secret, nonce);
  cipher.setAAD(Buffer.from(JSON.stringify([grant.resource_id, grant.user_id, grant.device_id])));
  // The tag goes last, so whoever opens this has to split off the final 16 bytes before
  // decrypting.
  const sealed = Buffer.concat([cipher.update(JSON.stringify(grant)), cipher.final(), cipher.getAuthTag()]);
  const padding = { padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' };
  return {
    scheme: offlineGrantScheme,
    key_id: id,
    nonce: nonce.toString('base64'),
    wrapped_key: publicEncrypt({ key: publicKey, ...padding }, secret).toString('base64'),
    ciphertext: sealed.toString('base64'),
  };
}
