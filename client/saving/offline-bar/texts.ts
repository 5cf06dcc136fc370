import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { count } from '../../ui/numbers/amounts';

/** What the phone knows of its copy while the database is out of reach. */
export interface OfflineFacts {
  isUsingBackup: boolean;
  mayRead: boolean;
  /** Null while there is none that could be used. */
  backup: { lastSuccess: string; products: number } | null;
  shop: string;
  /** What went wrong last; empty when nothing did. */
  failure: string;
}

interface OfflineBarTexts {
  line: string;
  time: string;
  isFailed: boolean;
}

function lineOf({ isUsingBackup, mayRead, backup, shop, failure }: OfflineFacts): string {
  if (!mayRead) return '这台手机现在不能用商品备份，请联网后再试。';
  if (failure) return failure;
  if (!backup) return '商品数据库没有连接，手机里也没有能用的备份。';
  if (!isUsingBackup) return '商品数据库没有连接，可以先用手机备份。';
  return `正在用手机备份：${shop}，${count(backup.products)} 种商品`;
}

export function offlineBarTexts(facts: OfflineFacts): OfflineBarTexts {
  const { mayRead, backup, failure } = facts;
  return {
    line: lineOf(facts),
    time: mayRead && backup ? `备份时间 ${displayInquiryUpdateDate(backup.lastSuccess)}` : '',
    isFailed: !mayRead || failure !== '',
  };
}
