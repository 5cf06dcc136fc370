/*
 * Holds the words of the feature panel in Chinese and Spanish, a title and a few lines for each
 * feature. The panel looks up the language first and the chosen tab's feature second, then writes
 * the title and makes one list item of each line. These texts don't go through the data-i18n keys,
 * so the panel has to be drawn again whenever the language changes.
 */
import type { Language } from './language';

/**
 * The same names stand in the page, as data-feature on the tabs and data-feature-picture on the
 * pictures. The panel casts the attribute to this type without a check, so a name must be changed
 * here and in the page together.
 */
export type Feature = 'products' | 'purchase' | 'checkout' | 'reports' | 'scale' | 'tools';

interface FeatureText {
  title: string;
  /**
   * The number may differ from feature to feature, since the list is built anew each time:
   * products has four lines, the others three.
   */
  lines: readonly string[];
}

/**
 * For example, featureTexts.es.scale.title is the Spanish title of the scale tab. The Record types
 * make the compiler refuse a language that lacks a feature.
 */
export const featureTexts: Record<Language, Record<Feature, FeatureText>> = {
  zh: {
    products: {
      title: '扫条码，看到价，当场就改',
      lines: [
        '扫一下或输入名称，零售价、进价和库存都在眼前。',
        '改完零售价，价签接着就能打。',
        '一次改几百个商品，保存前先看清楚改了什么。',
        '打折、买赠、满减，到日子自己开始，自己结束。',
      ],
    },
    purchase: {
      title: '供应商报了新价，先比一比',
      lines: [
        '供应商的 PDF 和表格价目表，导进来就能查。',
        '同一件商品，各家的进价排在一起。',
        '哪件涨了一眼看出，点开就改自己的零售价。',
      ],
    },
    checkout: {
      title: '电脑能收银，手机也能收银',
      lines: [
        '扫条码、扫称重标签；没有条码的，输价格就卖。',
        '优惠自动算好，找零写得大大的。',
        '断了网也收现金，单据先存在这台设备里。',
      ],
    },
    reports: {
      title: '今天卖了多少，随时看',
      lines: [
        '每张单据都能查到：哪天、哪台、哪位收银员。',
        '每件商品卖了几件，卖了多少钱。',
        '按分类、按税率汇总，一天或一个月都行。',
      ],
    },
    scale: {
      title: '称好的每一盘，卖掉了没有',
      lines: [
        '相机对着标签慢慢移过去，一张张自动记下。',
        '和收银对上：已卖的、没卖的、放太久的分开列。',
        '对不上的会标出来等您查，不会直接算成损失。',
      ],
    },
    tools: {
      title: '算账和提醒，不用另找软件',
      lines: [
        '美元、人民币、比索，按当天汇率换算。',
        '工资、加班和迟到，算好就能打成工资单。',
        '别的店提醒过的商品，进货前先看到；新版本也会告诉您。',
      ],
    },
  },
  es: {
    products: {
      title: 'Escaneás, ves el precio y lo cambiás ahí mismo',
      lines: [
        'Con el código o el nombre ves el precio, el costo y el stock.',
        'Cambiás el precio y enseguida imprimís la etiqueta.',
        'Cambiá cientos de productos juntos y revisá todo antes de guardar.',
        'Descuentos, regalos y combos que empiezan y terminan solos.',
      ],
    },
    purchase: {
      title: 'Llegó una lista nueva: primero compará',
      lines: [
        'Importá las listas de tus proveedores, en PDF o en planilla.',
        'El mismo producto, con el costo de cada proveedor al lado.',
        'Ves qué aumentó y desde ahí corregís tu precio de venta.',
      ],
    },
    checkout: {
      title: 'Cobrás en la compu o en el celular',
      lines: [
        'Códigos, etiquetas de balanza o un importe para lo que no tiene código.',
        'Las promociones se calculan solas y el vuelto se ve bien grande.',
        'Sin internet también cobrás en efectivo: la venta queda en el equipo.',
      ],
    },
    reports: {
      title: 'Cuánto vendiste hoy, cuando quieras',
      lines: [
        'Cada comprobante, por día, por caja y por cajero.',
        'Cuántas unidades se vendieron de cada producto, y por cuánto.',
        'Totales por rubro y por IVA, de un día o de un mes.',
      ],
    },
    scale: {
      title: 'Cada bandeja pesada: ¿se vendió o no?',
      lines: [
        'Pasá la cámara sobre las etiquetas y se anotan una por una.',
        'Se comparan con la caja: vendidas, sin vender y las que llevan mucho tiempo.',
        'Lo que no coincide queda marcado para revisar, no como pérdida.',
      ],
    },
    tools: {
      title: 'Cuentas y avisos, sin buscar otro programa',
      lines: [
        'Dólares, yuanes y pesos, con la cotización del día.',
        'Sueldos, horas extra y llegadas tarde, con su recibo para imprimir.',
        'Productos que otros comercios marcaron, y el aviso cuando hay versión nueva.',
      ],
    },
  },
};
