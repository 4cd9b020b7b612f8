/** What the app shows by itself, and records of the local servers too: each has its own, and this is where from. */
export const copies: Record<string, string> = {
  'pages/share/image/img-share-info': 'images/mall/share/waiting',
  'pages/share/image/warning': 'images/mall/share/refused',
  ...Object.fromEntries(
    [
      'banners/shop-1',
      'goods/alarm',
      'goods/wicker',
      'mall/agents/region',
      'mall/menu/address',
      'mall/menu/card',
      'mall/menu/coupon',
      'mall/menu/favourite',
      'mall/menu/foot',
      'mall/menu/form',
      'mall/menu/level',
      'mall/share/scene',
      'mall/shops/welcome',
      'places/park',
    ].map((path) => [`static/image/${path}`, `images/${path}`]),
  ),
  // A poster has a face, too, where its person has none.
  'images/avatars/none': 'static/image/my/my-big-head',
};
