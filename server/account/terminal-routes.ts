/*
 * Shows people the devices at which their account has signed in, lets the current device describe
 * itself, and signs out the others. The list joins two tables: `known_devices` remembers a device
 * after it has signed out, while `sign_ins` says whether it is still signed in and when it was
 * last used. What a device reports is therefore written to both, and its type and system are read
 * out of that text only when the list is shown.
 */
import type { FastifyInstance } from 'fastify';
import { type AccountTerminal, type AccountTerminals, teamPaths } from '../../contract/team';
import { fingerprint } from '../core/passwords';
import { accountOf, endSignIn, signInOf } from '../core/sign-ins';
import { instant } from '../database/resources';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { endOtherSignIns, mostDevices, refuseDisabledDevice } from './known-devices';

const day = 86_400_000;
/** Whoever has the page open asks for something every few seconds; the time of use is noted once a minute. */
const onlineMs = 3 * 60_000;
/** Browsers that keep nothing are new devices each time: those that are signed out leave the list in the end. */
const listedMs = 180 * day;
const mostListed = 60;

interface KnownDevice {
  device_key: string;
  device_name: string;
  device_info: string;
  address: string;
  first_signed_in_at: number;
  last_signed_in_at: number;
  disabled: 0 | 1;
  /** Null when it is signed out. */
  last_used_at: number | null;
}

/**
 * The match that stands first in the text wins, whatever the order of the names here.
 */
const systems = /Android|iOS|Windows|macOS|Linux/;

/** The devices at which an account has signed in. */
export function terminalRoutes(app: FastifyInstance, shop: Shop): void {
  const { db } = shop;

  app.get(teamPaths.terminals, (request): AccountTerminals => {
    const account = accountOf(request);
    const { device_key: current } = signInOf(request);
    const now = shop.now();
    // The inner query keeps only sign-ins that haven't expired, so a null `last_used_at` means
    // signed out; such a device stays listed for 180 days after its last sign-in. The current
    // device comes first, so that the limit can't cut it off, then those signed in, then the most
    // recent. COALESCE is needed because SQLite's MAX of two values is null as soon as one of them
    // is.
    const devices = db
      .prepare<object, KnownDevice>(
        `SELECT d.*, s.last_used_at FROM known_devices d LEFT JOIN (
           SELECT device_key, MAX(last_used_at) AS last_used_at FROM sign_ins
           WHERE account_id = @id AND expires_at > @now GROUP BY device_key) s ON s.device_key = d.device_key
         WHERE d.account_id = @id AND (s.last_used_at IS NOT NULL OR d.last_signed_in_at > @since)
         ORDER BY d.device_key = @current DESC, s.last_used_at IS NULL, MAX(COALESCE(s.last_used_at, 0), d.last_signed_in_at) DESC
         LIMIT ${mostListed}`,
      )
      .all({ id: account.id, now, since: now - listedMs, current });
    // Whoever left without a network signs in a second time at the same device.
    const inUse = db
      .prepare<[string, number], number>(
        'SELECT COUNT(DISTINCT device_key) FROM sign_ins WHERE account_id = ? AND expires_at > ?',
      )
      .pluck()
      .get(account.id, now);
    // The counts come from their own query: the list also holds devices that are signed out, and
    // stops at 60.
    return {
      terminals: devices.map((device) => terminal(device, device.device_key === current, now)),
      terminal_count: inUse ?? 0,
      terminal_limit: mostDevices,
      active_session_count: inUse ?? 0,
      is_unlimited: account.developer_access === 1,
    };
  });

  app.post(teamPaths.currentTerminal, (request, reply) => {
    const signIn = signInOf(request);
    try {
      refuseDisabledDevice(db, signIn.account_id, signIn.device_key);
    } catch (refusal) {
      // The sign-in has to end before the refusal is passed on, or a disabled device would keep
      // it.
      endSignIn(reply, signIn);
      throw refusal;
    }
    const fields = fieldsOf(request.body);
    // A name of up to 500 characters is accepted and cut to 120, so a long one doesn't make the
    // report fail.
    const device_name = fields.text('device_name', { min: 0, max: 500 }).slice(0, 120);
    const device_info = fields.text('device_info', { min: 0, max: 500 });
    db.transaction(() => {
      db.prepare('UPDATE sign_ins SET device_name = ?, device_info = ?, last_used_at = ? WHERE id = ?').run(
        device_name,
        device_info,
        shop.now(),
        signIn.id,
      );
      db.prepare(
        'UPDATE known_devices SET device_name = ?, device_info = ?, address = ? WHERE account_id = ? AND device_key = ?',
      ).run(device_name, device_info, request.ip, signIn.account_id, signIn.device_key);
    })();
    return reply.status(204).send();
  });

  app.post(teamPaths.signOutOthers, (request): { signed_out_count: number } => {
    return { signed_out_count: endOtherSignIns(db, signInOf(request)) };
  });
}

/**
 * Online means used less than 180 seconds ago: 179_999 ms still counts, 180_000 doesn't. The key
 * itself stays here; the page gets its fingerprint as `device_id`.
 */
function terminal(device: KnownDevice, is_current: boolean, now: number): AccountTerminal {
  const { device_info, last_used_at } = device;
  return {
    device_name: device.device_name,
    device_type: deviceType(device_info),
    device_info,
    device_model: '',
    operating_system: systems.exec(device_info)?.[0] ?? '',
    client_name: device_info.includes('网页版') ? '柏砚网页版' : '柏砚',
    device_id: fingerprint(device.device_key),
    last_signed_in_at: instant(device.last_signed_in_at),
    ip_address: device.address,
    is_current,
    is_online: last_used_at !== null && now - last_used_at < onlineMs,
    is_signed_out: last_used_at === null,
    is_disabled: device.disabled === 1,
    is_new: !is_current && now - device.first_signed_in_at < day,
  };
}

/**
 * Whatever names neither a phone nor a tablet counts as a computer, an empty text included.
 */
function deviceType(info: string): AccountTerminal['device_type'] {
  if (/手机|手持终端/.test(info)) return '手机';
  return info.includes('平板') ? '平板' : '电脑';
}
