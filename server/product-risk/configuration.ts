import type { ProductRiskConfig } from '../../contract/product-risk';

/** What a filing may say beside its own words, and what everybody agrees to before. */
export const filingChoices: Omit<ProductRiskConfig, 'filing_now'> = {
  warning:
    '这里只登记有质量问题的商品。只能填写包装上的商品条码和自己能够核实的问题，不得填写任何人的姓名、证件号、电话、地址等个人信息，也不得评价个人。',
  country_options: [
    { value: 'AR', label: '阿根廷' },
    { value: 'BR', label: '巴西' },
    { value: 'BO', label: '玻利维亚' },
    { value: 'CL', label: '智利' },
    { value: 'CN', label: '中国' },
    { value: 'DE', label: '德国' },
    { value: 'ES', label: '西班牙' },
    { value: 'IT', label: '意大利' },
    { value: 'JP', label: '日本' },
    { value: 'PE', label: '秘鲁' },
    { value: 'PY', label: '巴拉圭' },
    { value: 'US', label: '美国' },
    { value: 'UY', label: '乌拉圭' },
  ],
  issue_options: ['漏气', '变质', '缺斤少两', '标签错误', '异物', '过期', '包装破损', '假冒商品'],
};
