import { type AccountSupplier, identifierNames, supplierBranches } from '../../contract/crawlers';

interface CredentialFields {
  /** Names of the inputs on its card. */
  identity: string;
  password: string;
  /** The name under which the identifier is sent. */
  key: (typeof identifierNames)[AccountSupplier];
}

/** The wholesalers where the shop has an account with a password. */
export const supplierCredentialFields: Readonly<Record<AccountSupplier, CredentialFields>> = {
  vital: { identity: 'vital_email', password: 'vital_password', key: identifierNames.vital },
  nini: { identity: 'nini_username', password: 'nini_password', key: identifierNames.nini },
  compreahora: {
    identity: 'compreahora_email',
    password: 'compreahora_password',
    key: identifierNames.compreahora,
  },
  mondelez: { identity: 'mondelez_phone', password: 'mondelez_password', key: identifierNames.mondelez },
  tokin: { identity: 'tokin_username', password: 'tokin_password', key: identifierNames.tokin },
  serenissima: {
    identity: 'serenissima_email',
    password: 'serenissima_password',
    key: identifierNames.serenissima,
  },
};

export const accountSuppliers = Object.keys(supplierCredentialFields) as AccountSupplier[];

export const isAccountSupplier = (key: string): key is AccountSupplier => Object.hasOwn(supplierCredentialFields, key);

/** What a wholesaler keeps apart; its prices are read for one of them at a time. */
export interface Branches {
  label: string;
  names: readonly string[];
}

/** What a card says and asks besides what it does for every wholesaler. */
export interface WholesalerCard {
  key: string;
  title: string;
  note: string;
  /** The line that tells whether there is an account; without an id it never changes. */
  status: { id?: string; text: string };
  /** Without it there is nothing to fill in. */
  save?: { button: string /** Before anything was tried. */; test: string };
  /** Several can be chosen from; a single one is only named in the schedule. Absent where nobody can read the prices yet. */
  branches?: Branches;
  /** In place of the schedules. */
  withoutSchedules?: string;
  /** Before anything was read. */
  noResult?: string;
  exportNote: string;
}

/** With an account, and prices that can be read with it. */
const readable = {
  note: '账号和密码独立加密保存',
  save: { button: '保存并测试登录', test: '保存后会自动测试能否登录' },
  exportNote: '只导出规则和定时，不包含账号密码或商品数据',
};
/** With an account, and nothing that reads its prices yet. */
const unreadable = {
  note: readable.note,
  save: { button: '保存账号', test: '采集程序尚未接入，暂不能自动测试登录' },
  exportNote: '导出当前接入状态；不包含账号密码或商品数据',
};
const noSchedulesYet = '独立网址 · 爬取适配器尚未接入，接入后可设置独立预约时间。';

export const wholesalerCards: readonly WholesalerCard[] = [
  {
    key: 'carrefour',
    title: 'Carrefour',
    note: '该网站使用联系人资料验证，不需要单独密码',
    status: { id: 'profileStatus', text: '尚未保存 Carrefour 联系资料' },
    save: { button: '保存联系资料', test: '保存后可立即采集' },
    branches: { label: '门店', names: supplierBranches.carrefour },
    exportNote: '只导出规则和定时，不包含联系人资料或商品数据',
  },
  {
    ...readable,
    key: 'vital',
    title: 'Vital',
    status: { id: 'vitalStatus', text: 'Vital 凭据尚未配置' },
    branches: { label: '账户', names: supplierBranches.vital },
  },
  {
    ...readable,
    key: 'nini',
    title: 'Nini',
    status: { id: 'niniStatus', text: 'Nini 凭据尚未配置' },
    branches: { label: '账户', names: supplierBranches.nini },
  },
  {
    key: 'luvik',
    title: 'Luvik',
    note: '内部码不是条码：先在“供应商”里绑定条码，才能和本店商品比较。采集名称、规格、正常价、特价、整箱数量和数量折扣。',
    status: { text: '无需填写登录账号' },
    branches: { label: '配送区域', names: supplierBranches.luvik },
    noResult: '尚无采集结果',
    exportNote: '同一内部码按配送区域分开采集；只导出规则和定时，不包含商品数据',
  },
  {
    ...unreadable,
    key: 'compreahora',
    title: 'Compre Ahora',
    status: { id: 'compreAhoraStatus', text: 'Compre Ahora 凭据尚未配置' },
    withoutSchedules: noSchedulesYet,
  },
  {
    ...unreadable,
    key: 'mondelez',
    title: 'Mi Tienda Mondelez',
    status: { id: 'mondelezStatus', text: 'Mondelez 凭据尚未配置' },
    withoutSchedules: noSchedulesYet,
  },
  {
    ...unreadable,
    key: 'tokin',
    title: 'Tokin / Arcor',
    status: { id: 'tokinStatus', text: 'Tokin 凭据尚未配置' },
    withoutSchedules: '适配器研究中；不会用有歧义的内部码自动绑定条码。',
  },
  {
    ...unreadable,
    key: 'serenissima',
    title: 'La Serenísima',
    status: { id: 'serenissimaStatus', text: 'La Serenísima 凭据尚未配置' },
    withoutSchedules: '适配器研究中；内部码冲突会进入人工复核。',
  },
  {
    key: 'maxiconsumo',
    title: 'Maxiconsumo',
    note: 'Capital 门店 · 公开目录暂不可用',
    status: { text: '无需保存登录账号' },
    withoutSchedules:
      '网站入口：Capital 商品入口暂不可用。官网访客价格对应 Moreno 门店。等待可验证的 Capital 门店价格来源。',
    exportNote: '当前只导出网站接入状态，不包含账号、密码或商品数据',
  },
];

export const noResultOf = (supplier: string): string =>
  wholesalerCards.find(({ key }) => key === supplier)?.noResult ?? '尚无爬取结果';
