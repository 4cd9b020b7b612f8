import type { Group, Variant } from '@/resources/base/specs';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';

/**
 * The groups of options by which a kind of these goods is chosen. If one option of the first group has a picture, the
 * others show the cover.
 */
export const groupsOf = ({ attr_groups, cover_pic }: GoodsToPick) =>
  attr_groups.map(({ attr_group_id, attr_group_name, attr_list }, at): Group => {
    const hasPictures = !at && attr_list.some(({ pic_url }) => pic_url);
    return {
      id: attr_group_id,
      name: attr_group_name,
      options: attr_list.map(({ attr_id, attr_name, pic_url }) => ({
        id: attr_id,
        name: attr_name,
        picture: hasPictures ? pic_url || cover_pic : undefined,
      })),
    };
  });

export const variantsOf = ({ attr }: GoodsToPick) =>
  attr.map((of): Variant<GoodsAttr> => ({
    of,
    stock: of.stock,
    specs: Object.fromEntries(of.attr_list.map(({ attr_group_id, attr_id }) => [attr_group_id, attr_id])),
  }));
