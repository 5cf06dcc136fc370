import { type LoginTest, suppliersWithoutReader } from '../../../contract/crawlers';
import { findWholesaler } from '../runs/wholesalers';
import { requireAccountSupplier, type WholesalerAccounts } from './accounts';

/** The one password that the demonstration's websites refuse. */
const refusedPassword = 'incorrecta';

const untried = (message: string): LoginTest => ({ message, success: false, needs_attention: true });

/** Logs in at a wholesaler with what is stored. There is no way to the real websites yet, and each answer says so. */
export function testLogin(accounts: WholesalerAccounts, supplier: string): LoginTest {
  if (suppliersWithoutReader.includes(supplier)) return untried('账号已保存；采集程序尚未接入，暂不能自动测试登录。');
  const name = findWholesaler(supplier)?.name ?? supplier;
  const demonstration = `演示数据：没有连接 ${name} 的真实网站`;
  if (supplier === 'carrefour')
    return accounts.contact().configured
      ? { message: `联系资料已保存，可以采集。（${demonstration}）`, success: true, needs_attention: false }
      : untried('请先保存联系资料。');
  const password = accounts.password(requireAccountSupplier(supplier));
  if (password === undefined) return untried('请先保存登录账号和密码。');
  return password === refusedPassword
    ? { message: `登录失败：账号或密码不正确。（${demonstration}）`, success: false, needs_attention: false }
    : { message: `登录成功。（${demonstration}）`, success: true, needs_attention: false };
}
