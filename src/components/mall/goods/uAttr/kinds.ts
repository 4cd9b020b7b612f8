import type { Group, Variant } from '@/resources/base/specs';
import type { GoodsAttr, GoodsToPick } from '@/resources/mall/goods/goods';

// Converts the kinds of goods into the format of `<spec-choice>`, in which the user chooses one by its options.

/**
 * The groups of options, such as size and colour. Only options of the first group have pictures: if any of them has its
 * own, the others show the cover of the goods.
 */
export const groupsOf = ({ attr_groups, cover_pic }: GoodsToPick) =>
  attr_groups.map(({ attr_group_id, attr_group_name, attr_list }, groupIndex): Group => {
    const hasPictures = groupIndex === 0 && attr_list.some(({ pic_url }) => pic_url);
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

/** The kinds of the goods, with their option in each group. */
export const variantsOf = ({ attr }: GoodsToPick) =>
  attr.map((kind): Variant<GoodsAttr> => ({
    // The picker reads the chosen kind from this field.
    of: kind,
    stock: kind.stock,
    specs: Object.fromEntries(kind.attr_list.map(({ attr_group_id, attr_id }) => [attr_group_id, attr_id])),
  }));
