type Texts = Readonly<Record<string, string>>;

/** What a Chinese day is, by `chinese_name`. */
export const chinaDescriptions: Texts = {
  春节: '农历新年的第一天，拜年、发红包，全家团聚。阿根廷不放假。',
  元宵节: '新年第一个月圆的夜晚，吃汤圆、赏花灯、猜灯谜。',
  端午节: '吃粽子、赛龙舟、挂艾草，初夏的大节。',
  七夕节: '传说牛郎织女每年只在今夜相会，喜鹊为他们搭桥。',
  中秋节: '秋天月亮最圆的夜晚，全家赏月、吃月饼。',
  重阳节: '登高、赏菊、敬老的日子。',
  除夕: '农历年的最后一天，全家吃年夜饭，守岁迎新年。',
  清明节: '祭祖扫墓、踏青的日子。',
  立春: '中国的春天从这天开始。',
  立秋: '中国的秋天从这天开始。',
  寒露: '中国入了深秋，早晨的露水快要结成霜。',
  立冬: '中国的冬天从这天开始。',
  冬至: '北半球白天最短的一天，过后白天渐长。',
  中华人民共和国成立纪念日:
    '1949 年 10 月 1 日，中华人民共和国成立。中国放长假，工厂和银行大多休息：从国内订货、汇款，要提前一两周办好。',
  九一八事变:
    '1931 年 9 月 18 日夜，日本关东军炸毁沈阳柳条湖附近的一段铁路，反诬是中国军队所为，随即炮击中国军营，攻占沈阳。',
  七七事变: '1937 年 7 月 7 日夜，日军在北平卢沟桥附近演习，借口一名士兵失踪，要进宛平城搜查，遭拒绝后开炮攻城。',
  南京大屠杀死难者国家公祭日: '悼念 1937 年 12 月 13 日南京沦陷后被侵华日军杀害的同胞。',
  中国人民抗日战争暨世界反法西斯战争胜利纪念日:
    '1945 年 9 月 2 日，日本签署投降书。第二天中国举国庆祝，9 月 3 日从此是胜利的日子。',
};

const holidayPay = '休息的员工工资照发；上班的员工，除当天工资外再领同样一份。';
const optionalWork = '开不开门由雇主决定：上班领平日工资，不加倍；决定关门的，当天工资照付。银行不营业。';
const onTheDay = (day: string): string => `全国法定节假日，固定在 ${day}。${holidayPay}`;
const movable = (day: string): string =>
  `全国法定节假日，原定 ${day}：逢星期二、三提前到星期一，逢星期四、五推迟到下星期一，逢周末以政府公布为准。节假日工资按实际放假的那天算。${holidayPay}`;

/** What an Argentine day means for work and pay (Ley 27.399; Ley de Contrato de Trabajo, 166 to 168), by `spanish_name`. */
export const argentinaDescriptions: Texts = {
  'Año Nuevo': onTheDay('1 月 1 日'),
  Carnaval: `星期一和星期二两天都是全国法定节假日。${holidayPay}`,
  'Día Nacional de la Memoria por la Verdad y la Justicia': onTheDay('3 月 24 日'),
  'Jueves Santo': `非工作日（día no laborable），不是法定节假日。${optionalWork}`,
  'Viernes Santo': `全国法定节假日，在复活节前的星期五。${holidayPay}`,
  'Día del Veterano y de los Caídos en la Guerra de Malvinas': onTheDay('4 月 2 日'),
  'Día del Trabajo': `${onTheDay('5 月 1 日')}新员工休息也领工资，要满足一条：节前十个工作日里上过六天班（或 48 小时）；或者节前最后一个工作日上了班，节后五个工作日内又来上班。其他法定节假日也一样。`,
  'Día de la Revolución de Mayo': onTheDay('5 月 25 日'),
  'Paso a la Inmortalidad del General Martín Miguel de Güemes': movable('6 月 17 日'),
  'Paso a la Inmortalidad del General Manuel Belgrano': onTheDay('6 月 20 日'),
  'Día de la Independencia': onTheDay('7 月 9 日'),
  'Paso a la Inmortalidad del General José de San Martín': movable('8 月 17 日'),
  'Día del Respeto a la Diversidad Cultural': movable('10 月 12 日'),
  'Día de la Soberanía Nacional': movable('11 月 20 日'),
  'Día de la Inmaculada Concepción de María': onTheDay('12 月 8 日'),
  Navidad: onTheDay('12 月 25 日'),
  'Día no laborable con fines turísticos': `政府为旅游定的非工作日，每年最多三天，不是法定节假日。${optionalWork}`,
};

/** The church's days, by `spanish_name`: their page shows no text. Easter Sunday is no day off, but may be listed. */
export const religiousHolidays: ReadonlySet<string> = new Set([
  'Jueves Santo',
  'Viernes Santo',
  'Domingo de Pascua',
  'Día de la Inmaculada Concepción de María',
  'Navidad',
]);
