/** The pictures that people can choose in place of a photo of their own, in the order in which they are shown. */
export interface DefaultAvatarGroup {
  title: string;
  prefix: string;
  /** Names each picture together with its number. */
  label: string;
  ids: readonly number[];
}

const from = (first: number, last: number): number[] =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

export const defaultAvatarGroups: readonly DefaultAvatarGroup[] = [
  {
    title: '水果蔬菜',
    prefix: 'fruit',
    label: '水果蔬菜',
    ids: [11, 2, 1, 3, 21, ...from(12, 20), 4, 22, 5, 6, 8, 9, 10, ...from(23, 54)],
  },
  {
    title: '动物',
    prefix: 'animal',
    label: '动物',
    ids: [...from(1, 11), 13, 14, ...from(16, 20), 22, 24, 25, 28, 30, 31, 32, 34, 35, 36],
  },
  { title: '店里的东西', prefix: 'shop', label: '店里的东西', ids: [...from(1, 18), 21, 24, 25, 26, 27] },
];

/** "fruit-011" */
export const defaultAvatarId = ({ prefix }: DefaultAvatarGroup, id: number): string =>
  `${prefix}-${String(id).padStart(3, '0')}`;
