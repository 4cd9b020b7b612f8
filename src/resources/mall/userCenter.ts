/** An entry of the user center's menu, which is a link. */
export interface MenuEntry {
  name: string;
  icon_url: string;
  link_url: string;
  open_type: string;
  params?: string;
}
