/*
 * Tests the trace through its public object, from starting a check to the sentences shown for it.
 * Storage is a small object in memory, and a second trace on the same object plays the part of a
 * reloaded page. Time stands still unless a test advances it, so durations and late answers can be
 * checked exactly. The groups cover the life of a record, the cleaning of routes, networks and
 * secrets, and the explanations.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DetectionError, detectionCodes } from './detection-codes';
import type { ConnectionTraceOptions, TraceEvent } from './services';
import { connectionTrace } from './trace';

/**
 * Ignores the key and keeps one text, which is enough because the trace uses a single key. The
 * methods work on "this", so they must be called on the object.
 */
function memory(text = ''): NonNullable<ConnectionTraceOptions['storage']> & { text: string } {
  return {
    text,
    getItem() {
      return this.text;
    },
    setItem(_key, value) {
      this.text = value;
    },
    removeItem() {
      this.text = '';
    },
  };
}

/**
 * Each trace gets a storage of its own unless the test passes one, so no history leaks from test
 * to test.
 */
function trace(options: ConnectionTraceOptions = {}) {
  return connectionTrace.create({ storage: memory(), ...options });
}

beforeEach(() => {
  // Also makes the timer in addNetworkDetails wait until a test lets it run.
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

describe('a connection record', () => {
  it('survives a reload; the last 30 are kept, newest first', () => {
    const storage = memory();
    const recorder = trace({ storage });
    // One more than is kept: "check 1" drops out. "ok" is not a known result word and therefore
    // counts as success.
    for (let number = 1; number <= 31; number += 1) recorder.start(`check ${number}`).finish('ok');
    const reloaded = trace({ storage }).history();
    expect(reloaded).toHaveLength(30);
    expect(reloaded[0]).toMatchObject({ trigger: 'check 31', result: 'success' });
    // JSON that breaks off gives an empty history, not an error.
    expect(trace({ storage: memory('[{"id":') }).history()).toEqual([]);
    // The null entry and the null step are filtered out. The record that remains has no network,
    // route or label, and must still be explained; its step is named by its id.
    const damaged = '[null, {"id":"a","result":"failed","steps":[null,{"id":"access","result":"failed"}]}]';
    const [kept] = trace({ storage: memory(damaged) }).history();
    expect(kept && connectionTrace.describeFailure(kept)).toContain('检查访问权限');
  });

  it('blames the steps that were still open when time ran out', () => {
    const controller = new AbortController();
    const recorder = trace();
    const record = recorder.start('online').bindSignal(controller.signal);
    // Finished before the time-out, so it must stay a success and out of failure_steps.
    record.step('database-access', '读取访问配置').finish();
    record.step('lan-probe', '查找');
    record.step('connection-mode', '选择');
    vi.advanceTimersByTime(1234);
    // Abort listeners run during this call, so the record is already in the history on the next
    // line.
    controller.abort(new DetectionError(detectionCodes.timeout));
    expect(recorder.history()[0]).toMatchObject({
      result: 'failed',
      elapsed_ms: 1234,
      failure_steps: ['lan-probe', 'connection-mode'],
      steps: [{ result: 'success' }, { result: 'failed' }, { result: 'failed' }],
    });
  });

  // The probe is still open when the record fails. As another step has failed by itself, the probe
  // ends as cancelled and is not listed.
  it('blames the step that failed, and lets the others count as cancelled', () => {
    const record = trace().start('online');
    record.step('lan-probe', '查找');
    record.step('access-session', '会话').fail(new Error('被拒绝'));
    expect(record.fail(new Error('被拒绝'))).toMatchObject({
      failure_steps: ['access-session'],
      steps: [{ result: 'cancelled' }, { result: 'failed' }],
    });
  });

  // The code for a finished check leaves the record open for its own finish or fail, whereas the
  // background code ends it as cancelled.
  it.each([
    [detectionCodes.finished, 'pending'],
    [detectionCodes.background, 'cancelled'],
  ])('whose check ends with %s is %s', (code, result) => {
    const controller = new AbortController();
    const record = trace().start('online').bindSignal(controller.signal);
    controller.abort(new DetectionError(code));
    expect(record.snapshot().result).toBe(result);
  });

  it('takes the network details in when they arrive, also after its end', async () => {
    const storage = memory();
    const networkDetails = vi.fn(async () => ({ computer_name: 'CAJA-1' }));
    const recorder = trace({ storage, networkDetails, network: () => ({ transport: 'wifi', ssid: 'Tienda' }) });
    const record = recorder.start('online');
    // Both routes qualify for a look at the network details, yet they may be asked for once per
    // record.
    record.setRoute({ mode: 'lan', resource_id: '7' }).setRoute({ mode: 'remote', resource_id: '7' });
    // The details are still waiting for their timer here, so they reach a record that has already
    // ended.
    record.finish();
    // Advancing by zero runs the timer that is due and gives the promises behind it time to
    // settle.
    await vi.advanceTimersByTimeAsync(0);
    expect(networkDetails).toHaveBeenCalledOnce();
    // Read through a new trace, which proves that the stored text was updated and not just the
    // record in memory.
    expect(trace({ storage }).history()[0]?.network).toMatchObject({ ssid: 'Tienda', computer_name: 'CAJA-1' });
  });

  it('hands out copies, and survives a listener that fails', () => {
    const recorder = trace();
    const events: TraceEvent[] = [];
    // This listener changes its copy and then throws; the second one must nevertheless receive
    // every event.
    recorder.subscribe((_event, record) => {
      if (record) record.trigger = 'changed';
      throw new Error('broken view');
    });
    recorder.subscribe((event) => events.push(event));
    recorder.start('online').finish();
    recorder.clear();
    expect(events).toEqual(['started', 'finished', 'cleared']);
  });
});

describe('what a record holds of a route', () => {
  // A host's name is dropped together with its port, so the second case keeps only the separate
  // database_ip. In the third, 256 and 70000 are out of range and leave nothing.
  it.each([
    [
      'an address in numbers',
      { base_url: 'http://192.168.1.20:3001' },
      { database_ip: '192.168.1.20', database_port: '3001' },
    ],
    ['no name of a host', { base_url: 'http://caja.local:3001', database_ip: '10.0.0.5' }, { database_ip: '10.0.0.5' }],
    ['no impossible address', { database_ip: '10.0.0.256', database_port: '70000' }, {}],
  ])('is %s', (_title, route, expected) => {
    expect(connectionTrace.normaliseRoute({ mode: 'lan', ...route })).toEqual({ mode: 'lan', ...expected });
  });

  it('is nothing when the mode is unknown', () => {
    expect(connectionTrace.normaliseRoute({ mode: 'pigeon' })).toBeUndefined();
    // The handle needs some route, so it puts "unavailable" where normaliseRoute gives nothing.
    expect(trace().start('online').setRoute({ mode: 'pigeon' }).snapshot().route).toEqual({ mode: 'unavailable' });
  });

  // The first pass trims the name and moves wifi_name, ip and online to the record's own fields;
  // the second must find them there.
  it('stays the same when it is cleaned again', () => {
    const network = connectionTrace.normaliseNetwork({
      transport: 'wifi',
      wifi_name: ' Tienda\n',
      ip: '10.0.0.9',
      online: true,
    });
    expect(network).toEqual({ transport: 'wifi', ssid: 'Tienda', wifi_ip: '10.0.0.9', internet: true });
    expect(connectionTrace.normaliseNetwork(network)).toEqual(network);
  });
});

describe('no secret or address enters a record', () => {
  // Where the secret has several parts, the test looks for the piece they share, so that a
  // remainder of any of them is noticed.
  it.each([
    ['登录失败 password=geheim1', 'geheim1'],
    ['{"access_code": "geheim1 geheim2", "x": 1}', 'geheim'],
    ['密码：geheim1，请重试', 'geheim1'],
    ['Authorization: Bearer geheim1.geheim2', 'geheim'],
    ['Bearer geheim1 failed to fetch', 'geheim'],
    ['GET https://geheim.example/a?b=geheim failed', 'geheim'],
  ])('%s', (message, secret) => {
    // The message is sent in through the trigger, a step's label, its error, another step's
    // detail, the route's reason and the final error. Searching the whole record as JSON covers
    // them together.
    const record = trace().start(`check ${message}`);
    record.step('access', message).fail(new Error(message));
    record.step('session', '会话').finish('success', message);
    record.setRoute({ mode: 'remote', reason: message });
    expect(JSON.stringify(record.fail(new Error(message)))).not.toContain(secret);
  });
});

describe('the explanation', () => {
  // The JSON case loses the word after "token" in cleaning and has to be recognised by what is
  // left.
  it.each([
    ['names the status of a faulty server', { status: 502, message: '' }, '（502），此环节未完成'],
    ['shows what the server says in Chinese', { message: '店主已停用此设备' }, '店主已停用此设备'],
    ['translates the browser', { message: 'Failed to fetch' }, '对方没有回应'],
    ['still knows a broken reply after its words were cleaned', { message: 'Unexpected token < in JSON' }, '无法读取'],
    ['admits what it does not know', { message: 'Boom' }, '无法识别的错误'],
    ['knows a step that ran out of time', new DetectionError(detectionCodes.timeout), '超时'],
  ])('%s', (_title, error, expected) => {
    expect(connectionTrace.describeError(error)).toContain(expected);
  });

  // The probe ends as a success whose detail says that nothing was found. With Wi-Fi and a
  // computer that is offline, this brings out both local network lines, while the probe still
  // counts as done.
  it('tells what was done, what was not and what to check', () => {
    const record = trace({ network: () => ({ transport: 'wifi', internet_validated: true }) }).start('online');
    record.step('database-access', '读取访问配置').finish();
    record.step('lan-probe', '查找').finish('success', '此局域网暂未找到数据库');
    record.setRoute({ mode: 'unavailable', host_online: false });
    const text = connectionTrace.describeFailure(record.fail('电脑没有回应'));
    expect(text).toContain('手机：已连上 Wi-Fi，系统已确认这个 Wi-Fi 能上网。');
    expect(text).toContain('需要先开电脑并打开柏砚');
    expect(text).toContain('已完成：读取访问配置、查找局域网数据库电脑。');
    expect(connectionTrace.failureSummary(record.snapshot())).toMatchObject({ reason: '数据库电脑不在线' });
  });

  // In the first case the step is open and fails along with the record, but the route has no
  // label, so the general answer comes. In the second the label exists without a resource_id and
  // becomes the reason.
  it.each([
    ['still chose a way', {}, '暂时联系不上电脑'],
    ['found no database', { label: '还没有商品数据库', reason: '请先建立' }, '还没有商品数据库'],
  ])('of a check that %s', (_title, route, reason) => {
    const record = trace().start('online');
    const step = record.step('connection-mode', '选择连接方式');
    record.setRoute({ mode: 'unavailable', ...route });
    if ('label' in route) step.fail('请先建立');
    expect(connectionTrace.failureSummary(record.fail(new TypeError('Failed to fetch')))?.reason).toBe(reason);
  });

  // No step means no id, hence the general label, and no error means the sentence for a cancelled
  // check. The lines about phone and computer belong to failed records alone.
  it('of a cancelled check without steps says so', () => {
    const record = trace().start('online').finish('cancelled');
    expect(connectionTrace.describeFailure(record)).toBe(
      '未完成环节：连接步骤。本次检测已取消，可以重新检测。 尚未完成任何连接步骤。',
    );
  });
});
