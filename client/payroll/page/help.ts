/*
 * Explains the payroll rules in a dialog: a name picks one of the fixed topics, whose three texts
 * are put into the dialog before it is shown.
 */
import { $ } from '../../core/dom';

interface HelpTopic {
  readonly title: string;
  readonly text: string;
  readonly formula: string;
}

const topics: Readonly<Record<string, HelpTopic>> = {
  monthly_divisor: {
    title: '月薪折日天数',
    text: '员工按月谈工资，但不一定做满整月。用月薪除以这个天数，得到一天的工资；缺勤一天，也按这个数扣。多数店铺用 30。',
    formula: '一天的工资 = 月基础工资 ÷ 月薪折日天数',
  },
  late: {
    title: '迟到怎样扣钱',
    text: '先把本期的迟到分钟加在一起，减去补工抵掉的，再减去宽限。宽限按天数给：每天 10 分钟、共 14 天，就有 140 分钟不扣。剩下的分钟才扣钱。',
    formula: '迟到扣款 = 剩下的分钟 ÷ 60 × 小时工资 × 迟到扣款倍数',
  },
  holiday: {
    title: '节假日倍数',
    text: '节假日上班，除了当天的正常工资，再加发一份。2 倍就是一共发双份，1 倍就是不加钱。请在出勤表里把那天选为“节假日出勤”。',
    formula: '节假日增加 = 节假日工时 × 小时工资 × (节假日倍数 − 1)',
  },
  makeup: {
    title: '补工倍数',
    text: '补工是员工在别的时间补回来的工时。勾选“补工先抵扣迟到”时，先用它抵掉迟到，抵完剩下的才发钱。',
    formula: '补工工资 = 剩下的补工小时 × 小时工资 × 补工倍数',
  },
};

export function openPayrollHelp(name = ''): void {
  // Looks at the table's own keys only, so a name such as toString doesn't find something
  // inherited. An unknown or left-out name opens nothing and leaves the former texts alone.
  const topic = Object.hasOwn(topics, name) ? topics[name] : undefined;
  if (!topic) return;
  $('#payrollHelpTitle')?.replaceChildren(topic.title);
  $('#payrollHelpText')?.replaceChildren(topic.text);
  $('#payrollHelpFormula')?.replaceChildren(topic.formula);
  $<HTMLDialogElement>('#payrollHelpDialog')?.showModal();
}
