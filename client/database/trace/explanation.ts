/*
 * Turns a connection record or a thrown error into Chinese sentences for the person at the screen.
 * Record errors pass through describeError, which cleans them with traceError and then tries code,
 * time-out, status, name and message in that order. failureSummary answers with a short reason and
 * action, explainConnection with separate lines, and describeFailure joins those lines with the
 * unfinished and finished steps. In these chains the first test that matches wins, so moving a
 * test changes what people read. The functions only read the record they get.
 */
import { explainNoDatabase } from '../chosen/no-database';
import { cleanText, hasChinese, traceError } from './cleaning';
import { detectionCodes } from './detection-codes';
import type { DatabaseConnectionRecord, NetworkRecord, TraceError, TraceStepRecord } from './services';

/**
 * Several ids share a label on purpose of display: unfinishedLabels merges equal labels
 * afterwards.
 */
const stepLabels: Record<string, string> = {
  'database-access': '读取访问配置',
  access: '检查访问权限',
  'connection-mode': '选择连接方式',
  'lan-probe': '查找局域网数据库电脑',
  'remote-access-session': '建立外网远程会话',
  'access-session': '建立访问会话',
  session: '建立访问会话',
};
/**
 * serviceLine and computerLine test the same list, so that one of them speaks about a failed
 * access step and the other stays silent.
 */
const accessSteps = ['database-access', 'access'];
const sessionSteps = ['remote-access-session', 'access-session'];

/**
 * A known id wins over the step's own label. Object.hasOwn keeps an id such as "constructor" from
 * finding something inherited. An own label is used when it holds Chinese after cleaning; a label
 * in another language, or no step at all, gives the general "连接步骤".
 */
function stepLabel(id: string, step?: TraceStepRecord): string {
  const known = Object.hasOwn(stepLabels, id) ? stepLabels[id] : undefined;
  if (known) return known;
  const own = cleanText(step?.label, 80);
  return hasChinese(own) ? own : '连接步骤';
}

/** The reply's own words behind a general explanation, when they are Chinese. */
function serverWords(message: string): string {
  // A message such as "Forbidden" adds nothing, while a Chinese one is appended to the general
  // sentence.
  return hasChinese(message) ? `返回的说明：${message}` : '';
}

/**
 * The time-out code has no entry because describeError treats it together with other kinds of
 * time-out. The code for a finished check has none either and ends at the AbortError sentence.
 */
const codeTexts: Record<string, string> = {
  [detectionCodes.background]: '应用离开当前界面进入后台，系统已停止本次检测；返回应用后请查看新的检测记录。',
  [detectionCodes.changed]: '连接目标或网络状态发生变化，旧检测已停止；请查看最新的检测记录。',
  [detectionCodes.stopped]: '页面已关闭或离开，本次检测已停止。',
};

/**
 * An empty result means "no sentence for this status" and sends describeError on to the name and
 * the message. A 409 does that; a 502 gets a sentence that names its number.
 */
function describeStatus(status: number, message: string): string {
  if (status === 401) return `登录已失效，请重新登录后再检测。${serverWords(message)}`;
  if (status === 403) return `这个账号或设备没有访问权限，请联系店主检查授权。${serverWords(message)}`;
  if (status === 404) return '没有找到对应的数据库或服务，请更新柏砚后重试。';
  if (status === 429) return '检测太频繁，请稍等一下再试。';
  if (status < 500) return '';
  const opening = '连接服务返回错误（';
  return `${opening}${status}），此环节未完成；请稍后重试，并检查提供该服务的电脑是否正常运行。${serverWords(message)}`;
}

/**
 * Tried from top to bottom against text that has already been cleaned. "Unexpected token < in
 * JSON" arrives with "token <" replaced by a marker, so the pattern that needs just "Unexpected"
 * and "JSON" is the one that still recognises it. Keep the patterns without the g flag: with it,
 * test() would remember a position between calls.
 */
const messageTexts: readonly [RegExp, string][] = [
  [/abort|cancell?ed|检测已取消/i, '本次检测已取消，可以重新检测。'],
  [/ERR_NAME_NOT_RESOLVED|ENOTFOUND|DNS/i, '找不到服务器地址，请检查网络的 DNS 设置，或换一个网络再试。'],
  [/certificate|ERR_CERT|SSL|TLS/i, '安全证书检查没有通过，请检查设备的日期和时间，或换一个网络再试。'],
  [
    /failed to fetch|networkerror|network request failed|load failed|ERR_CONNECTION|ECONNREFUSED|ECONNRESET/i,
    '网络连接没有成功，对方没有回应；请检查网络，并确认数据库电脑已开机。',
  ],
  [
    /ReferenceError|is not defined|Cannot read properties|Cannot access/i,
    '连接程序处理资料时出错，未能完成此环节；请重新检测，如仍失败请复制这条记录。',
  ],
  [
    /Unexpected token|Unexpected end of|Unexpected.*JSON|JSON.*Unexpected|JSON\.parse/i,
    '收到的回复不完整或无法读取，请重新检测；如在公共 Wi-Fi 上，请先完成网页登录。',
  ],
];

/** One Chinese sentence on what an error means. */
export function describeError(value: unknown): string {
  const { message, name, status, code } = traceError(value);
  const byCode = code && codeTexts[code];
  if (byCode) return byCode;
  // Comes before the status, so a 504 with the message "Gateway Timeout" is told as a time-out and
  // not as a faulty service.
  if (code === detectionCodes.timeout || name === 'TimeoutError' || /timeout|timed out|超时/i.test(message)) {
    return '等待回应超时；网络可能太慢，或数据库电脑没有回应，请稍后重试。';
  }
  const byStatus = status ? describeStatus(status, message) : '';
  if (byStatus) return byStatus;
  if (name === 'AbortError') return '本次检测已取消，可以重新检测。';
  // The patterns go before the message's own Chinese, so that "检测已取消" gets the fuller sentence
  // about cancelling.
  const byMessage = messageTexts.find(([pattern]) => pattern.test(message));
  if (byMessage) return byMessage[1];
  // A message whose only Chinese is a marker for something hidden does not count and gets the last
  // sentence.
  if (hasChinese(message)) return message;
  return '该环节返回了无法识别的错误，记录中没有可确认的具体原因；请重新检测，如仍失败请复制这条记录。';
}

/**
 * Steps stand in the order in which they were started, so this is the one started last, not the
 * one that ended last.
 */
function lastStep(record: DatabaseConnectionRecord, results: readonly string[]): TraceStepRecord | undefined {
  return record.steps.findLast((step) => results.includes(step.result));
}

function failedStep(record: DatabaseConnectionRecord, ids: readonly string[]): boolean {
  return record.steps.some((step) => ids.includes(step.id) && step.result === 'failed');
}

/** Two short texts for a failed record: what is wrong, and what to do. */
export function failureSummary(record: DatabaseConnectionRecord): { reason: string; action: string } | null {
  if (record.result !== 'failed') return null;
  const { network, route } = record;
  // The record's own error goes first, then that of the last failed step. The empty object lets
  // the tests below run without an error.
  const error: Partial<TraceError> = record.error_details ?? lastStep(record, ['failed'])?.error_details ?? {};
  const status = error.status ?? 0;
  if (network.transport === 'offline') {
    return { reason: '设备没有联网', action: '请打开 Wi-Fi 或移动数据后重试。' };
  }
  // Compared with false itself: a missing value means that nothing is known, and the computer must
  // not be blamed for that.
  if (route.host_online === false) {
    return { reason: '数据库电脑不在线', action: '请检查数据库电脑是否开机、联网，并打开“启动柏砚”。' };
  }
  if (route.host_online === true && route.host_connection_online === false) {
    return { reason: '商品数据库未连接', action: '请在数据库电脑上检查商品数据库连接。' };
  }
  if (status === 401) return { reason: '登录已失效', action: '请重新登录后再试。' };
  if (status === 403) return { reason: '没有访问权限', action: '请让店主检查这个账号和设备的访问权限。' };
  // Both values must be false. When the Wi-Fi is unconfirmed but the active network, such as
  // mobile data, is confirmed, the cause is sought further down.
  if (
    network.transport === 'wifi' &&
    network.internet_validated === false &&
    network.active_internet_validated === false
  ) {
    const action = '请检查 Wi-Fi 能否上网；在店内也可连接数据库电脑所在的网络。';
    return { reason: 'Wi-Fi上网未确认', action };
  }
  if (status >= 500) return { reason: '连接服务暂不可用', action: '请稍后重试。' };
  if (status === 429) return { reason: '检测太频繁', action: '请稍等一下再试。' };
  if (error.code === detectionCodes.timeout || error.name === 'TimeoutError') {
    return { reason: '连接超时', action: '请检查网络信号，稍后重试。' };
  }
  // Only for an account without any database does the choice of a way end with reasons but no database: no computer is
  // to blame.
  if (failedStep(record, ['connection-mode']) && route.label && !route.resource_id) {
    return { reason: route.label, action: route.reason ?? explainNoDatabase().reason };
  }
  return {
    reason: '暂时联系不上电脑',
    action: '请检查手机网络，并确认数据库电脑已开机、联网且打开柏砚。',
  };
}

/**
 * Three states count here: confirmed, denied and not reported. Only a denied Wi-Fi gets a second
 * line, and then only if the active network's state is known well enough to say something about
 * it.
 */
function wifiLines(network: NetworkRecord): string[] {
  const { internet_validated: validated, active_internet_validated: activeValidated } = network;
  if (validated === true) return ['手机：已连上 Wi-Fi，系统已确认这个 Wi-Fi 能上网。'];
  if (validated !== false) return ['手机：已连上 Wi-Fi，但能否上网尚未确认。'];
  const lines = [
    '手机：已连上 Wi-Fi，但系统未确认这个 Wi-Fi 能正常上网；可能路由器断网、需要网页登录，或网络验证尚未完成。',
  ];
  if (network.active_transport === 'cellular' && activeValidated === true) {
    lines.push('手机还有移动数据可以上网，可以继续尝试已授权的互联网连接。');
  } else if (activeValidated === false) {
    lines.push('手机目前没有确认可用的互联网；在店内网络仍可直接连接数据库电脑。');
  }
  return lines;
}

function phoneLines(network: NetworkRecord): string[] {
  if (network.transport === 'offline') return ['手机：没有连接任何网络，请打开 Wi-Fi 或移动数据。'];
  if (network.transport === 'wifi') return wifiLines(network);
  if (network.transport === 'cellular') {
    // Unlike for Wi-Fi, "denied" and "not reported" get the same sentence here.
    return network.internet_validated === true
      ? ['手机：正在使用移动数据，系统已确认能上网。']
      : ['手机：已连接移动网络，但是否能上网尚未确认。请检查流量是否可用、是否欠费，并试一下能否打开网页。'];
  }
  if (network.transport === 'ethernet') return ['设备：已连接有线网络。'];
  return ['设备：网络类型无法识别，请确认能打开网页。'];
}

/**
 * A successful session step outweighs a failed access step. An empty list simply vanishes when
 * explainConnection joins the parts.
 */
function serviceLine(record: DatabaseConnectionRecord): string[] {
  if (record.steps.some((step) => sessionSteps.includes(step.id) && step.result === 'success')) {
    return ['连接服务：本次已收到有效的访问授权回复，说明当时至少有一条线路能访问连接服务。'];
  }
  return failedStep(record, accessSteps) ? ['连接服务：没能读到访问配置，无法确认连接服务是否正常。'] : [];
}

function computerLine(record: DatabaseConnectionRecord): string[] {
  const { host_online: online, host_connection_online: connected } = record.route;
  if (online === false) return ['电脑：服务器这次提供的状态是数据库电脑不在线，请确认已开机、联网并打开柏砚。'];
  if (online === true && connected === false) {
    return [
      '电脑：服务器这次提供的状态是电脑主机在线，但商品数据库还没连上。请在电脑上检查商品数据库服务和柏砚的数据库连接。',
    ];
  }
  // After a failed access step serviceLine has a line of its own, so this one is left out.
  return failedStep(record, accessSteps) ? [] : ['电脑：这次没有得到能说明数据库电脑状态的信息。'];
}

/**
 * The probe can end as "success" and still have found nothing; then only its detail says so.
 * "此局域网暂未找到数据库" contains "未找到" and therefore counts as missed.
 */
function lanLines(record: DatabaseConnectionRecord): string[] {
  const missed = record.steps.some(
    (step) => step.id === 'lan-probe' && (step.result === 'failed' || /未确认|未找到/.test(step.detail ?? '')),
  );
  if (!missed) return [];
  const lines = [
    '局域网：这次没能找到可以连接的数据库电脑。可能手机连了别的路由器或访客 Wi-Fi，也可能电脑没有回应、设备被隔离或防火墙拦住；不能只看网络名称或 IP 前几段就确定原因。请把手机接到店内可访问电脑的网络后重试。',
  ];
  if (record.route.host_online === false && record.network.transport === 'wifi') {
    lines.push(
      '如果手机确实连了其他路由器，同时数据库电脑也没开：需要先开电脑并打开柏砚，再把手机连回店内网络；在外面使用则两边都要能上网，并有互联网访问权限。',
    );
  }
  return lines;
}

/** Line by line what a failed record says about phone, service, computer and local network. */
export function explainConnection(record: DatabaseConnectionRecord): string[] {
  if (record.result !== 'failed') return [];
  return [...phoneLines(record.network), ...serviceLine(record), ...computerLine(record), ...lanLines(record)];
}

/**
 * Picks the most telling error. An own error with a code or status goes first; one with just a
 * message gives way to the details of the target step. After that come the route's reason and the
 * plain texts. A cancelled record without any of these gets a made-up AbortError, so that
 * describeError speaks of cancelling and not of an unknown error.
 */
function errorToExplain(record: DatabaseConnectionRecord, target: TraceStepRecord | undefined): unknown {
  const own = record.error_details;
  if (own?.code || own?.status) return own;
  return (
    target?.error_details ||
    own ||
    record.route.reason ||
    target?.error ||
    record.error ||
    (record.result === 'cancelled' ? { name: 'AbortError', message: '' } : '')
  );
}

function unfinishedLabels(record: DatabaseConnectionRecord, target: TraceStepRecord | undefined): string[] {
  // Without listed steps the target stands in. Without a target the id is empty, which stepLabel
  // turns into "连接步骤".
  const ids = record.failure_steps?.length ? record.failure_steps : [target?.id ?? ''];
  const labels = ids.map((id) =>
    stepLabel(
      id,
      record.steps.find((step) => step.id === id),
    ),
  );
  // "access-session" and "session" have the same label; the set names it once and keeps the order.
  return [...new Set(labels)];
}

/** The whole explanation of a failed or cancelled record. */
export function describeFailure(record: DatabaseConnectionRecord): string {
  if (record.result !== 'failed' && record.result !== 'cancelled') return '';
  // A failed step is preferred; steps that were open or cancelled are considered when none failed.
  const target = lastStep(record, ['failed']) ?? lastStep(record, ['pending', 'cancelled']);
  const unfinished = unfinishedLabels(record, target);
  const finished = record.steps.filter((step) => step.result === 'success').map((step) => stepLabel(step.id, step));
  const done = finished.length ? `已完成：${finished.join('、')}。` : '尚未完成任何连接步骤。';
  // Compares the label, not the id: this text must stay equal to the label of "database-access" in
  // stepLabels, or the hint disappears.
  const hint = unfinished.includes('读取访问配置') ? '请确认能上网并已登录，再重新检测。' : '';
  const result = `未完成环节：${unfinished.join('、')}。${describeError(errorToExplain(record, target))} ${done}${hint}`;
  return record.result === 'failed' ? `${explainConnection(record).join('\n')}\n检测记录：${result}` : result;
}
