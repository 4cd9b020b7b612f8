import type { ListAnswer } from '@/core/data';
import type { Values } from '@/core/routes';
import { ask } from '@/core/request';
import { appName } from '@/resources/base/operator';
import { forumArticles } from '@/resources/community/forum';
import { findStations } from '@/resources/recycling/station';
import { findShopGoods } from '@/resources/storefront/pointsGoods';

/** A result, with the page that it opens. */
interface Hit {
  title: string;
  /** A second line. */
  note?: string;
  page: string;
  query?: Values;
}

/** The app's own screens, by the names that users search for. */
export const pageList: Hit[] = [
  { title: '公告', page: 'pages/notice/index/index' },
  { title: '知识', page: 'pages/knowledge/index/index' },
  { title: `${appName}商城`, page: 'pages/shop/vorn-mall-index/vorn-mall-index' },
  { title: '创建活动', page: 'pages/activity/index/index' },
  { title: '周边服务', page: 'pages/city-service/index/index' },
  { title: '积分商城', page: 'pages/shop/integral-mall/integral-mall' },
  { title: '个人排行', page: 'pages/owner/ranking/ranking' },
  { title: '家庭成员', page: 'pages/owner/owner-member/owner-member' },
  { title: '购物车', page: 'pages/shop/shop-cart/shop-cart' },
  { title: '收藏', page: 'pages/collection/index/index' },
  { title: '订单', page: 'pages/shop/order/order' },
  { title: '认证业主', page: 'pages/owner/certification/certification' },
  { title: '投放记录', page: 'pages/owner/record/record' },
  { title: '关联业主', page: 'pages/owner/relation-owner/relation-owner' },
];

interface Search {
  /** The hint in the search field. */
  placeText: string;
  /** The text if nothing was found, and a button to a page that may help. */
  emptyText?: string;
  helpfulPage?: { label: string; page: string };
  find: (text: string, page: number, size: number) => Promise<ListAnswer<Hit>>;
}

/** What the search page can search for, by the `type` in the page's address. */
export const searches: Record<string, Search> = {
  // Screens of the app.
  1: {
    placeText: '搜索关键词',
    emptyText: '这里按名称查找页面，如“公告”“积分商城”；预约和优惠活动在首页底部的“商城”里',
    helpfulPage: { label: '查垃圾怎么分', page: 'pages/garbage/index/index' },
    find: async (text) => pageList.filter(({ title }) => title.includes(text)),
  },
  // Goods of the older points shop: the first four whose names match. An empty `shoptype` doesn't filter.
  2: {
    placeText: '搜索商品名称',
    find: async (shopname) => {
      const goods = await ask(findShopGoods, { start: 0, limit: 4, shopname, shoptype: '' });
      return goods.map(({ shopname: title, uuid: productId, shoptype: productType }) => {
        return { title, page: 'pages/shop/product/product', query: { productId, productType } };
      });
    },
  },
  // Articles of the forum.
  3: {
    placeText: '搜索标题',
    find: async (likeName, page, size) => {
      const found = await ask(forumArticles, { likeName, page, size });
      const list = found.list.map(({ id: articleId, title }) => {
        return { title, page: 'pages/forum/detail/detail', query: { articleId } };
      });
      return { ...found, list };
    },
  },
  // Stations that buy recyclables.
  4: {
    placeText: '搜索站点名称',
    find: async (recycleName) => {
      const { list } = await ask(findStations, { recycleName });
      return list.map(({ id: stationId, recycleName: title, detailedAddress: note }) => {
        const page = 'pages/recycled-goods/recycle-site-detail/recycle-site-detail';
        return { title, note, page, query: { stationId } };
      });
    },
  },
};
