import { officeCall, shopCall } from './call';
import { mall } from '../base/call';
import { readValue } from '../base/readValue';
import type { Category } from '../mall/goods/category';

/** A category in an office's tree; those without subcategories have no `children`. */
export interface CatNode {
  label: string;
  /** The category's id. */
  value: number;
  children?: CatNode[];
  /** 0: neither this category nor its subcategories can be chosen for goods. */
  status?: 0 | 1;
  /** 0: neither this category nor its subcategories are shown to shoppers. */
  is_show?: 0 | 1;
}

/** The record that the category picker gets, and returns with the new choice. */
export interface ChosenCategories {
  chosen: CatNode[];
}

/** The names of the levels; there are no more than these. */
export const LEVELS = ['一级', '二级', '三级'];

/** All categories of a tree in one list. */
export const flattenCategories = (tree: CatNode[]): CatNode[] =>
  tree.flatMap((node) => [node, ...flattenCategories(node.children ?? [])]);

/** The same tree without the categories that can't be chosen for goods. */
export const selectableCategories = (tree: CatNode[]): CatNode[] =>
  tree
    .filter(({ status }) => status !== 0)
    .map((node) => (node.children ? { ...node, children: selectableCategories(node.children) } : node));

// A category can have an advert: a picture above its goods, which opens a page. The next types describe these pages.

/** A parameter of a page that an advert can open. */
export interface LinkParam {
  key: string;
  /** The question that asks for its value. */
  desc: string;
  is_required: boolean;
  value: string;
}

/** A page that an advert can open. */
export interface LinkOption {
  name: string;
  /** The page's path. */
  value: string;
  /** The way to open it, such as "navigate". */
  open_type: string;
  params?: LinkParam[];
}

/** The groups of these pages, with their headings. */
export const linkTypes = { base: '基础', order: '订单', marketing: '营销', plugin: '插件', diy: '微页面' };
export type LinkOptions = Record<keyof typeof linkTypes, LinkOption[]>;

/** The fields for the advert in a category's form. */
type Advert = Pick<Category, 'advert_pic' | 'advert_url' | 'advert_open_type'> & {
  advert_params: (Partial<LinkParam> & Pick<LinkParam, 'key' | 'value'>)[];
};

/**
 * Whether an advert opens this page. Several pages can share one path, and then differ in the values of their
 * parameters. If a page leaves the value of a parameter empty, the advert may have any value there.
 */
export const leadsTo = (
  { value: path, params = [] }: LinkOption,
  { advert_url, advert_params }: Pick<Advert, 'advert_url' | 'advert_params'>,
) =>
  path === advert_url &&
  params.length === advert_params.length &&
  params.every((param) =>
    advert_params.some(
      (chosen) => chosen.key === param.key && (!param.value || chosen.value === param.value),
    ),
  );

/** The form of a category. */
export interface CategoryForm extends Advert {
  /** Missing for a new category. */
  id?: number;
  /** 1 to 3, see `LEVELS`. */
  level: number;
  name: string;
  /** Categories are listed by this number, in ascending order. */
  sort: number | string;
  pic_url: string;
  /** A larger picture that includes the name, for layouts with more room. */
  big_pic_url: string;
  /** The `status` of `CatNode`, as a text. */
  status: string;
  is_show: number;
  /** The id of the category above; empty for a category of the first level. */
  parent_id: number | '';
  mch_id?: number;
}

export const newCategory = (): CategoryForm => ({
  level: 1,
  name: '',
  sort: 100,
  pic_url: '',
  big_pic_url: '',
  advert_pic: '',
  advert_url: '',
  advert_open_type: '',
  advert_params: [],
  status: '1',
  is_show: 1,
  parent_id: '',
});

export interface CategoryRecord extends Omit<CategoryForm, 'level'> {
  /** Some servers leave it out: then it follows from `parents`. */
  level?: number;
  /** The categories above, in any order; a category of the first level has the `parent_id` 0. */
  parents: { id: number; name: string; parent_id: number }[];
}

/** The parameters of an advert's page; some servers send JSON text, of a list or of a record. */
export const paramsOf = (params: Advert['advert_params'] | string): Advert['advert_params'] =>
  typeof params === 'string'
    ? Object.values(readValue<Advert['advert_params']>(params) ?? []).map((param) => ({
        ...param,
        value: String(param.value),
      }))
    : params;

/** Settings of the calls that only load data. */
const READ = { method: 'GET' } as const;

/** Identifies the owner of the categories. */
interface OwnerAsked {
  /** The shop's id; 0 for the mall. */
  mch_id: number;
}

// The last text of these calls is their name in merchants' offices, where the first name means the mall's categories.
export const categoryTree = officeCall<OwnerAsked, { list: CatNode[] }>('cat', READ, 'mch_cat');
export const categoryRecord = officeCall<OwnerAsked & { id: number }, { detail: CategoryRecord }>(
  'cat_edit',
  READ,
  'mch_cat_edit',
);
export const saveCategory = officeCall<OwnerAsked & { form: CategoryForm }, string>(
  'cat_edit',
  { worded: true, once: true },
  'mch_cat_edit',
);
export const deleteCategory = officeCall<OwnerAsked & { id: number }, string>(
  'cat_destroy',
  { worded: true, once: true },
  'mch_cat_destroy',
);

/** The mall's categories, for merchants who choose one for their goods. With an `id` also that category's record. */
export const mallCategories = shopCall<{ id?: number }, { list: CatNode[]; detail?: CategoryRecord }>(
  'cat',
  READ,
);
/**
 * A change of the mall's categories by a merchant. Only the local server uses this declaration, to refuse such a change:
 * the path is the same as above.
 */
export const changeMallCategory = shopCall<{ form?: CategoryForm }>('cat');

/**
 * The call for the categories that goods can be put into. Merchants choose twice: with the `type` "mall" among the
 * mall's categories, and with any other among those of their own shop. In the mall's office both are the same, so only
 * the call for merchants' offices (`shop`) is replaced.
 */
export const categoryTreeFor = (type: string) =>
  type === 'mall' ? { ...categoryTree, shop: mallCategories } : categoryTree;

/** The pages that an advert can lead to. */
export const linkOptions = mall<void, { list: LinkOptions }>('app_admin.pick_link', READ);
