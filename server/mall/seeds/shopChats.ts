/** The page that opens when a user contacts a shop. */
interface ShopChat {
  /** The hours in which the shop's staff answers. */
  hours: string;
  greeting: string;
  questions: [question: string, answer: string][];
}

/** The chats by the ids of the shops; all others use the app's own customer service. */
export const shopChats: Record<number, ShopChat | undefined> = {
  // The fruit shop.
  3: {
    hours: '每天 7:00 至 21:00',
    greeting: '您好，我是橙子家果铺的店长。下面是邻居们常问的，点一下就能看到。',
    questions: [
      ['水果不甜，或者磕坏了怎么办？', '收到当天拍张照片，在订单里点“申请售后”。坏一个赔一个，不用寄回来。'],
      [
        '今天下单，什么时候能到？',
        '下午四点前下单，当天装箱寄出；到店自提的，付款后就给您挑好，留到晚上九点。',
      ],
      [
        '送病人或者老人，怎么选果篮？',
        '选“探望果篮”，都是不用削皮、不凉的。想换哪一样，在订单备注里写一声，不另外收钱。',
      ],
      ['果篮里可以放卡片吗？', '可以。把想说的话写在订单备注里，我们手抄好放进去。'],
      ['公司和活动要得多，能便宜吗？', '五十份以上给您单独报价。加店长微信 chengzijia，说一下日期和人数。'],
    ],
  },
};
