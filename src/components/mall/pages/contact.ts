import { jump, openChat } from '@/links/jump';
import { phone } from '@/phone';
import { store } from '@/store';

const setting = () => store.mallConfig.mall.setting;

/** Opens a way to reach the mall's customer service. */
export const contact = {
  /** The chat that the operator has set as `new_customer`; the id 0 stands for the mall's usual chat. */
  chat: () => jump({ open_type: 'customer_service', id: setting().new_customer?.id ?? 0 }),
  /** A chat on the web, at the address that the operator has set. */
  web: () => openChat(setting().web_service_url),
  call: () => phone.call(setting().contact_tel),
};
