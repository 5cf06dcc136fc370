/** What the dialog says about each option of the forms' lists. */

interface ChoiceText {
  readonly title: string;
  readonly hint: string;
  /** By the option's value. */
  readonly options: Readonly<Record<string, { readonly icon: string; readonly note: string }>>;
}

export const choiceTexts: Readonly<Record<string, ChoiceText>> = {
  calendarTaskType: {
    title: '显示方式',
    hint: '这件事多久办一次？',
    options: {
      monthly: { icon: '月', note: '每月固定一天，适合水电费、房租和税款' },
      weekly: { icon: '周', note: '每周固定一天，适合每周安排' },
      yearly: { icon: '年', note: '每年同一天，适合年费和年检' },
      once: { icon: '次', note: '只在选定的那一天显示' },
    },
  },
  calendarTaskWeekday: { title: '每周星期几', hint: '选好后，每周这一天都会显示。', options: {} },
};
