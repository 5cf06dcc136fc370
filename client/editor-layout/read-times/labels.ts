/*
 * Gives the wording for the figures, phases and routes of a reading. Ordered lists take their
 * names and order from the report parser, so what is let in and what is shown can't drift apart.
 * The plain records are for looking up single names, and some names that the parser accepts have
 * no entry in them.
 */
import { claimMoments, claimTimes, editorStages } from '../read-times-trace/server-report';

/** What the reading times are called. In the order in which they are shown. */

export type Labels = readonly (readonly [name: string, label: string])[];

/**
 * The order comes from the names, not from the object of labels, and the type demands a label for
 * every name.
 */
const withLabels = <Name extends string>(names: readonly Name[], labels: Readonly<Record<Name, string>>): Labels =>
  names.map((name) => [name, labels[name]]);

export const stageLabels = withLabels(editorStages, {
  connection_open_ms: '打开商品数据库',
  schema_check_ms: '检查数据库结构',
  query_ms: '查询商品资料',
  product_context: '商品和权限核对',
  extension_read: '扩展：本机资料读取',
  assigned_suppliers: '当前关联供应商',
  purchase_context: '当前币种与美元资料',
  supplier_choices: '可选供应商',
  shared_details: '共用的附加资料',
  audit_permission: '扩展：查看记录权限',
  edit_permission: '扩展：编辑权限',
  pending_saves: '未完成的保存',
  legacy_history: '扩展：旧系统价格记录',
  own_history: '扩展：本机价格记录',
  inventory_history: '库存历史记录',
});

export const claimLabels = withLabels(claimTimes, {
  node_poll_gap_ms: '电脑两次领取之间',
  node_prepare_ms: '电脑准备领取',
  node_poll_ms: '电脑领取往返',
  server_handler_ms: '服务器处理领取',
  server_auth_ms: '服务器核验电脑身份',
  server_claim_check_ms: '服务器查找任务',
  server_before_handler_ms: '任务生成至本次领取请求进入服务（约，精度1秒）',
});

export const momentLabels = withLabels(claimMoments, {
  node_sent_at: '电脑发出领取请求',
  server_received_at: '服务器收到领取请求',
  server_assigned_at: '服务器分配完成',
  node_received_at: '电脑收到任务',
});

export const claimRemainder = '领取往返的其余耗时';

/**
 * Three spans that follow one another: sent at 100, out at 110, reply at 130 and callback at 135
 * give 10, 20 and 5, together the whole 35.
 */
export const browserLabels: Labels = [
  ['before_send_ms', '网页发起至浏览器发出'],
  ['headers_ms', '浏览器发出至收到回复头'],
  ['callback_ms', '收到回复头至网页继续处理'],
];
export const browserDetailLabels: Labels = [
  ['socket_wait_ms', '等待可用连接'],
  ['dns_ms', '本机域名解析'],
  ['tcp_ms', '建立网络连接'],
  ['tls_ms', '建立加密连接'],
  ['worker_ms', '离线程序介入到开始加载'],
  ['body_ms', '读取回复正文'],
  ['after_body_ms', '正文读完至网页继续处理'],
];

/**
 * The parser also lets through upstreams and upstream_extra_count, which have no label here, so a
 * lookup can give undefined.
 */
export const proxyLabels: Readonly<Record<string, string>> = {
  queue_ms: '手机内部排队',
  work_ms: '手机处理请求',
  upstream_ms: '手机等待服务器与读取回复',
  connect_ms: '建立或复用上游连接（含解析和加密）',
  headers_ms: '手机连接后等待回复头',
  body_ms: '手机读取回复正文',
};

/**
 * Here queue_ms is the wait for the computer; the same name in proxyLabels is the queue inside the
 * phone, so the two tables can't be merged.
 */
export const serverLabels: Readonly<Record<string, string>> = {
  server_pre_dispatch_ms: '服务器核验与准备任务',
  central_roundtrip_ms: '服务器等待电脑返回',
  queue_ms: '任务等待电脑领取',
  node_batch_wait_ms: '电脑任务排队',
  node_operation_ms: '电脑读取商品',
  node_authorization_ms: '电脑核对权限',
  node_handler_ms: '电脑处理请求',
};

export const versionLabels = { server: '服务器版本', node: '电脑程序版本' } as const;
export const serverTimeLabel = '服务器收到请求至发出回复头';
export const budgetWaitLabel = '等待手机读取名额';
export const networkShare = '手机与服务器之间';
export const remainingWait = '其余等待';

/**
 * Finds the words anywhere in the phase's label, so a phase renamed without them is no longer
 * recognised.
 */
export const awaitsReply = (phase: string): boolean => phase.includes('等待响应');

export function routeName(route: string): string {
  const names: Record<string, string> = { remote: '互联网', lan: '店内局域网', local: '本机' };
  // The own-key check sends a route named like an inherited property, such as "constructor", to
  // 其他连接 along with every unknown one.
  return Object.hasOwn(names, route) ? (names[route] ?? '') : '其他连接';
}
