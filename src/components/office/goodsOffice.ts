import type { OfficeGoods } from '@/resources/office/goods';

/** The differences between the lists of goods in the two sorts of offices: the mall's own, and those of merchants. */
export interface GoodsOffice {
  /** The folder of the office's pages. */
  pages: string;
  /** The tabs of the list, with the codes by which the server filters. */
  tabList: { id: string; name: string }[];
  /** Text of the closed search bar. */
  searchText: string;
  /** Placeholder of the open search field. */
  placeholder: string;
  coverOf: (row: OfficeGoods) => string | undefined;
  /** The stock as text. */
  stockOf: (row: OfficeGoods) => string;
  /** Whether goods are on sale. The mall's office only knows that from the open tab (`tab` is its id). */
  isOn: (row: OfficeGoods, tab: string) => boolean;
}

const [onSaleTab, offSaleTab] = [
  { id: '1', name: '出售中' },
  { id: '0', name: '已下架' },
];

const ofMall: GoodsOffice = {
  pages: 'pages/app_admin',
  tabList: [onSaleTab, offSaleTab],
  searchText: '请输入商品名称搜索',
  placeholder: '请输入商品名称搜索',
  coverOf: (row) => row.goodsWarehouse?.cover_pic,
  stockOf: ({ goods_stock }) => (goods_stock ? `库存:${goods_stock}` : '售罄'),
  isOn: (_, tab) => tab === onSaleTab.id,
};

const ofShop: GoodsOffice = {
  pages: 'plugins/mch/mch',
  tabList: [{ id: '', name: '全部' }, onSaleTab, offSaleTab],
  searchText: '搜索',
  placeholder: '',
  coverOf: (row) => row.cover_pic,
  stockOf: ({ goods_stock }) => `库存:${goods_stock}`,
  isOn: ({ status }) => status === 1,
};

/** The office of the shop `mch_id`; 0 is the mall's. */
export const goodsOffice = (mch_id: number) => (mch_id ? ofShop : ofMall);
