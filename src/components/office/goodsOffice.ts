import type { OfficeGoods } from '@/resources/office/goods';

/** What the two offices have of their own, where goods are kept. */
export interface GoodsOffice {
  /** Where its pages lie. */
  pages: string;
  tabList: { id: string; name: string }[];
  /** In the search bar, and in its field once that is tapped. */
  searchText: string;
  placeholder: string;
  coverOf: (row: OfficeGoods) => string | undefined;
  stockOf: (row: OfficeGoods) => string;
  /** Whether a row is on the shelf, by the open tab or by itself. */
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
