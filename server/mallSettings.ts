import { openMall } from './mall';

/** What the mall's operator has set up: the look, the bars' titles, the user center. */
openMall('index/config', () => ({
  bar_title: [],
  mall: { setting: { theme_color: 'classic-red' } },
  navbar: { navs: [] },
}));

openMall('user/config', () => ({ config: { user_center: [], user_center_title: '会员中心' } }));
