/*
 * Holds the texts of the salary help as data, found by the name that a help sign carries.
 * `help.ts` chooses the layout by whether a topic has `sections`: with them it draws headed blocks
 * with icons, without them an introduction, a list and the source. The texts also describe how the
 * calculation behaves, such as which day ICL uses or that mixed takes one month for both series,
 * so a change of those rules has to be carried over by hand.
 */
import type { IconName } from '../../ui/look/icons';

/** Either sections, or an introduction with points. */
export type SalaryHelpTopic = { readonly title: string } & (
  | { readonly sections: readonly { icon: IconName; title: string; paragraphs: readonly string[] }[] }
  | { readonly intro: string; readonly points: readonly string[]; readonly source: string }
);

/**
 * Shared by the topics on prices, baskets, the general wage index and the supermarket survey.
 */
const indec = '来源：INDEC（阿根廷国家统计局）';
const ownFigures = '来源：本店输入的工资和官方公布的指数';

/**
 * The keys are plain strings, so the compiler doesn't notice a misspelt name in the page: its sign
 * then opens nothing. A scheme and its series can have separate topics, as `ipc_scheme` and `ipc`
 * do, while `icl` serves for both. Figures in the examples must agree with each other: 1,000,000 ×
 * 1.08 = 1,080,000, and 7% lies midway between 8% and 6%.
 */
export const salaryHelpContent: Readonly<Record<string, SalaryHelpTopic>> = {
  salary_overview: {
    title: '工资调整怎么算？',
    intro: '物价涨了，工资该涨到多少？这里用官方指数替您算，四种算法并排给您比较。',
    points: [
      '填现在的基础工资，选新工资从哪个月开始。',
      '点“读取官方数据并计算”。第一次使用时，再选上次调薪用的是哪个月的官方数字。',
      '四张卡片各是一种算法。选一种，看清金额，再点“正式保存工资调整”。',
      '下次会自动从这次的官方参考期接着算，不漏一个月，也不重复一个月。',
    ],
    source: ownFigures,
  },
  presentismo: {
    title: '满勤奖 Presentismo',
    sections: [
      { icon: 'gift', title: '它是什么', paragraphs: ['员工一个月不缺勤、不常迟到，在基础工资之外多发的奖金。'] },
      { icon: 'team', title: '怎么和员工说', paragraphs: ['“基础工资照发；这个月满勤，再加百分之十。”'] },
      {
        icon: 'receipt',
        title: '怎么计算',
        paragraphs: ['满勤奖 ＝ 调整后的基础工资 × 满勤奖比例。基础工资涨了，满勤奖也跟着涨。'],
      },
      {
        icon: 'info',
        title: '请注意',
        paragraphs: [
          '比例和条件要事先说清楚，最好写进工资单；行业集体合同（convenio）另有规定时，按合同办。',
          '这里只计算金额。某个月该不该发，在“工资计算”里按出勤决定。',
        ],
      },
    ],
  },
  icl: {
    title: 'ICL 官方日指数',
    intro: 'ICL 是央行每天公布的指数，房租合同常用它。它同时看物价和工资。',
    points: [
      '每天都有数字，不用等月报。月报还没出时，也能先算。',
      '计算用的是工资生效月份里最后一个已公布的日子。',
      '它本来是给合同用的，适合参考；长期调薪建议用同一种月度方案。',
    ],
    source: '来源：BCRA（阿根廷中央银行）',
  },
  ipc_scheme: {
    title: 'IPC 保持购买力',
    intro: '物价涨多少，工资就涨多少。员工拿新工资，买得起和以前一样多的东西。',
    points: ['例：上次到现在物价涨了 8%，100 万的工资涨到 108 万。', '物价涨得比别家工资快时，这种算法给得最多。'],
    source: indec,
  },
  mixed_scheme: {
    title: 'IPC + RIPTE 均衡',
    intro: '在物价和正式员工工资的涨幅之间取中间。员工不吃亏，店里也不会一下子加太多。',
    points: [
      '例：物价涨了 8%，正式员工的工资涨了 6%，这里约涨 7%。',
      '两个指数用同一个月份：两边都公布了的最近一个月。',
      '拿不定主意时，建议先看这一种。',
    ],
    source: '来源：INDEC 和阿根廷劳动部门',
  },
  salary_scheme: {
    title: '工资指数跟随市场',
    intro: '全国的工资平均涨多少，就涨多少。您的员工和别家的员工涨得一样快。',
    points: ['适合怕员工被别家挖走的店。', '这个指数公布得比较晚，可能比物价指数少一个月。'],
    source: indec,
  },
  ipc: {
    title: 'IPC 消费者价格指数',
    intro: '一个普通家庭买的东西，总价比以前贵了多少。大家说的“通货膨胀”就是它。',
    points: ['每月公布一次，通常在下个月中旬。', '它看的是整体物价，不是某一种商品。'],
    source: indec,
  },
  ripte: {
    title: 'RIPTE 稳定就业工资',
    intro: '长期在册的正式员工，平均应税工资是多少。',
    points: ['只看稳定的正式工作，不包括没有登记的工作。', '退休金和一些赔偿也按它调整。'],
    source: '来源：阿根廷劳动部门',
  },
  salary_index: {
    title: 'Índice de Salarios 工资指数',
    intro: '全国各种工作的工资一起看，平均涨了多少。',
    points: ['包括私营企业、政府部门和没有登记的工作。', '公布得比物价指数晚。'],
    source: indec,
  },
  cba: {
    title: 'CBA 基本食品篮子',
    intro: '一个人或一个家庭吃饱饭，一个月最少要花多少钱。',
    points: ['只算食品。', '家庭收入低于它，官方算作赤贫。'],
    source: indec,
  },
  cbt: {
    title: 'CBA / CBT 基本生活篮子',
    intro: 'CBA 是一个家庭每月最少的吃饭钱；CBT 再加上穿衣、交通和看病等。',
    points: ['家庭收入低于 CBT，官方算作贫困。', '可以拿来看看工资够不够员工养家；这里的计算不用它。'],
    source: indec,
  },
  ipim: {
    title: 'IPIM 国内批发价格',
    intro: '批发商卖货的价格整体涨了多少。',
    points: ['它涨了，超市的进货价多半也会跟着涨。', '只供参考，这里的计算不用它。'],
    source: indec,
  },
  supermarket: {
    title: '超市销售调查',
    intro: '全国的超市卖了多少钱、哪些种类卖得多。',
    points: ['可以比一比：本店的生意是比同行好，还是比同行差。', '只供参考，这里的计算不用它。'],
    source: indec,
  },
};
