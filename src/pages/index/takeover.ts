import { confirm } from '@/core/dialogs';
import { userLogin } from '@/session/start';

/**
 * Tells the user that a login on another phone has ended the one here, and offers a new login. `time` is when the other
 * phone has logged in.
 */
export async function warnOfTakeover(time?: string) {
  const content = `你的账号${time ? `于${time}` : ''}在其他设备登录，如非本人操作，则密码泄漏。建议修改密码`;
  const wantsLogin = await confirm(content, {
    title: '退出提醒',
    cancelText: '退出',
    confirmText: '重新登录',
  });
  if (wantsLogin) userLogin();
}
