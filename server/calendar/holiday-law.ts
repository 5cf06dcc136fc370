/*
 * Lists the holidays that return each year, with their names, how their dates are found and what
 * supermarkets sell before them. Nothing here belongs to a single year: yearHolidays works out the
 * dates, and passes the names, subtitle and tip on unchanged into each record. The two flags steer
 * that step: a movable day may be shifted to a Monday, and an optional one becomes a non-working
 * day without holiday pay. Days that are decreed for one year only are kept beside the code that
 * works out the dates.
 */
import type { SupermarketTip } from '../../contract/calendar';

/** Argentina's holidays, as Ley 27.399 lists them. Pages find photos and texts by the Spanish name. */
export interface HolidayOfLaw {
  /**
   * Must be unique, and the same as the key of the client's photo: a test compares both sets of
   * names, so a holiday that is added or renamed here needs its photo changed as well.
   */
  spanish_name: string;
  chinese_name: string;
  /** For a day's few letters in the month. */
  short_name: string;
  subtitle: string;
  /** "05-01", or how many days before Easter Sunday. */
  falls: string | readonly number[];
  /** Kept on the Monday beside it. */
  isMovable?: true;
  /** Whoever has a shop decides whether it opens; such days bring no holiday pay. */
  isOptional?: true;
  /** Where supermarkets sell more before it. */
  supermarket_tip?: SupermarketTip;
}

/**
 * Shared by all decreed days, which differ only in their date. It stands apart from the list below
 * because the law gives it no date: yearHolidays spreads it into one record for each day of a
 * decree.
 */
export const bridgeDay = {
  spanish_name: 'Día no laborable con fines turísticos',
  chinese_name: '旅游桥假',
  short_name: '桥假',
  subtitle: '把节日和周末连起来',
} as const;

/** Both national days are celebrated with the same stew. */
const stew = [
  '白玉米粒（maíz blanco）',
  '白芸豆',
  '南瓜',
  '红肠（chorizo colorado）',
  '猪蹄和腌肉',
  '榅桲糕（dulce de membrillo）',
];

/**
 * A date needs two digits for month and day, since it is joined to the year, compared with a
 * Monday's date and used as the key for days that a decree moved. Numbers give one day each:
 * Easter 2026 is 5 April, so 48 and 47 make 16 and 17 February. Records are sorted by date later,
 * so the order here shows only when two share a day: on 2 April 2026 Jueves Santo comes before the
 * Malvinas day.
 */
export const holidaysOfLaw: readonly HolidayOfLaw[] = [
  {
    spanish_name: 'Año Nuevo',
    chinese_name: '元旦',
    short_name: '元旦',
    subtitle: '公历新年第一天',
    falls: '01-01',
    supermarket_tip: {
      goods: ['苹果酒（sidra）', '起泡酒', '圣诞面包（pan dulce）', '冰块', '木炭', '啤酒和汽水'],
      note: '12 月 31 日下午是全年最忙的几个小时，冰块和饮料要提前冰好。',
    },
  },
  {
    spanish_name: 'Carnaval',
    chinese_name: '狂欢节',
    short_name: '狂欢节',
    subtitle: '圣灰星期三前的星期一和星期二',
    falls: [48, 47],
    supermarket_tip: {
      goods: ['喷雪罐（espuma）', '水气球（bombuchas）', '啤酒和汽水', '冰块', '木炭'],
      note: '连着周末一共四天，送货的人也放假，周五前要备足。',
    },
  },
  {
    spanish_name: 'Día Nacional de la Memoria por la Verdad y la Justicia',
    chinese_name: '真相与正义纪念日',
    short_name: '真相正义日',
    subtitle: '纪念 1976 年政变后的遇难者',
    falls: '03-24',
  },
  {
    spanish_name: 'Jueves Santo',
    chinese_name: '圣周四',
    short_name: '圣周四',
    subtitle: '复活节前的星期四',
    falls: [3],
    isOptional: true,
  },
  {
    spanish_name: 'Viernes Santo',
    chinese_name: '耶稣受难日',
    short_name: '受难日',
    subtitle: '复活节前的星期五',
    falls: [2],
    supermarket_tip: {
      goods: ['鱼和海鲜', '金枪鱼罐头', '馅饼皮（tapas de empanada）', '鸡蛋', '复活节彩蛋', '复活节面包圈（rosca）'],
      note: '很多人这天不吃肉：鱼和金枪鱼从周三起就卖得快。',
      footnote: '巧克力彩蛋过了星期日就很难再卖出去。',
    },
  },
  {
    spanish_name: 'Día del Veterano y de los Caídos en la Guerra de Malvinas',
    chinese_name: '马岛战争老兵与阵亡者纪念日',
    short_name: '马岛老兵日',
    subtitle: '纪念 1982 年的战争',
    falls: '04-02',
  },
  {
    spanish_name: 'Día del Trabajo',
    chinese_name: '劳动节',
    short_name: '劳动节',
    subtitle: '国际劳动节',
    falls: '05-01',
    supermarket_tip: {
      goods: ['烤肉用的牛肉和香肠', '木炭', '面包', '葡萄酒', '沙拉菜'],
      note: '家家烤肉，大多数商店这天关门，前一天下午最忙。',
    },
  },
  {
    spanish_name: 'Día de la Revolución de Mayo',
    chinese_name: '五月革命纪念日',
    short_name: '五月革命',
    subtitle: '1810 年成立第一届政府',
    falls: '05-25',
    supermarket_tip: { goods: stew, note: '传统上吃玉米炖菜（locro）和炸酥点（pastelitos），原料提前一周就有人来问。' },
  },
  {
    spanish_name: 'Paso a la Inmortalidad del General Martín Miguel de Güemes',
    chinese_name: '圭梅斯将军纪念日',
    short_name: '圭梅斯日',
    subtitle: '1821 年 6 月 17 日逝世',
    falls: '06-17',
    isMovable: true,
  },
  {
    spanish_name: 'Paso a la Inmortalidad del General Manuel Belgrano',
    chinese_name: '国旗日',
    short_name: '国旗日',
    subtitle: '国旗设计者贝尔格拉诺将军 1820 年逝世',
    falls: '06-20',
  },
  {
    spanish_name: 'Día de la Independencia',
    chinese_name: '独立日',
    short_name: '独立日',
    subtitle: '1816 年在图库曼宣布独立',
    falls: '07-09',
    supermarket_tip: {
      goods: [...stew, '热巧克力'],
      note: '和 5 月 25 日一样吃玉米炖菜（locro），天冷，热巧克力也卖得好。',
    },
  },
  {
    spanish_name: 'Paso a la Inmortalidad del General José de San Martín',
    chinese_name: '圣马丁将军纪念日',
    short_name: '圣马丁日',
    subtitle: '1850 年 8 月 17 日逝世',
    falls: '08-17',
    isMovable: true,
  },
  {
    spanish_name: 'Día del Respeto a la Diversidad Cultural',
    chinese_name: '尊重文化多样性日',
    short_name: '文化多样日',
    subtitle: '原为哥伦布到达美洲纪念日',
    falls: '10-12',
    isMovable: true,
  },
  {
    spanish_name: 'Día de la Soberanía Nacional',
    chinese_name: '国家主权日',
    short_name: '主权日',
    subtitle: '纪念 1845 年奥布利加多之战',
    falls: '11-20',
    isMovable: true,
  },
  {
    spanish_name: 'Día de la Inmaculada Concepción de María',
    chinese_name: '圣母无染原罪日',
    short_name: '圣母日',
    subtitle: '家家这天装饰圣诞树',
    falls: '12-08',
    supermarket_tip: {
      goods: ['圣诞树和彩灯', '圣诞面包（pan dulce）', '牛轧糖（turrón）', '苹果酒（sidra）'],
      note: '圣诞货从这天起要摆在门口。',
    },
  },
  {
    spanish_name: 'Navidad',
    chinese_name: '圣诞节',
    short_name: '圣诞节',
    subtitle: '全家在 24 日晚上团聚',
    falls: '12-25',
    supermarket_tip: {
      goods: [
        '圣诞面包（pan dulce）',
        '苹果酒（sidra）和起泡酒',
        '牛轧糖（turrón）',
        '糖霜花生（garrapiñada）',
        '冰块',
        '木炭',
      ],
      note: '24 日下午提早关门，前两天备足货和零钱。',
      footnote: '12 月中旬起批发商常常断货，最好 11 月就订。',
    },
  },
];
