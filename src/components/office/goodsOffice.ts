import type { OfficeGoods } from '@/resources/office/goods';

/** The differences between the pages of goods in the two offices: that of the mall, and that of a shop. */
export interface GoodsOffice {
  /** The folder of the office's pages. */
  pages: string;
  tabList: { id: string; name: string }[];
  /** Text of the closed search bar. */
  searchText: string;
  /** Placeholder of the open search field. */
  placeholder: string;
  coverOf: (row: OfficeGoods) => string | undefined;
  stockOf: (row: OfficeGoods) => string;
  /** Whether goods are on sale: known from the open tab, or from the row itself. */
  isOn: (row: OfficeGoods, tab: string) => boolean;
}

const [on, off] = [
  { id: '1', name: '出售中' },
  { id: '0', name: '已下架' },
];

const ofMall: GoodsOffice = {
  pages: 'pages/app_admin',
  tabList: [on, off],
  searchText: '请输入商品名称搜索',
  placeholder: '请输入商品名称搜索',
  coverOf: (row) => row.goodsWarehouse?.cover_pic,
  stockOf: ({ goods_stock }) => (goods_stock ? `库存:${goods_stock}` : '售罄'),
  isOn: (_, tab) => tab === on.id,
};

const ofShop: GoodsOffice = {
  pages: 'plugins/mch/mch',
  tabList: [{ id: '', name: '全部' }, on, off],
  searchText: '搜索',
  placeholder: '',
  coverOf: (row) => row.cover_pic,
  stockOf: ({ goods_stock }) => `库存:${goods_stock}`,
  isOn: ({ status }) => status === 1,
};

export const goodsOffice = (mch_id: number) => (mch_id ? ofShop : ofMall);
