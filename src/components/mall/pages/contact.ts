import { jump, openChat } from '@/links/jump';
import { phone } from '@/phone';
import { store } from '@/store';

const setting = () => store.mallConfig.mall.setting;

/** The ways to reach the mall. */
export const contact = {
  chat: () => jump({ open_type: 'customer_service', id: setting().new_customer?.id ?? 0 }),
  web: () => openChat(setting().web_service_url),
  call: () => phone.call(setting().contact_tel),
};
