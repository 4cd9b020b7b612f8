import { officeCall, shopCall } from './call';
import { mall } from '../base/call';
import { readValue } from '../base/readValue';
import type { Category } from '../mall/goods/category';

/** A category in the tree of an office; those at the lower end have no `children`. */
export interface CatNode {
  label: string;
  /** Its id. */
  value: number;
  children?: CatNode[];
  /** 0: no goods can be put into it, nor into what is below it. */
  status?: 0 | 1;
  /** 0: shoppers see neither it nor what is below it. */
  is_show?: 0 | 1;
}

/** What the picker of categories is given, as `record`; it goes back with the same when they are saved. */
export interface ChosenCategories {
  chosen: CatNode[];
}

/** So many levels there are at most. */
export const LEVELS = ['一级', '二级', '三级'];

/** All categories of a tree, whatever their level. */
export const allIn = (tree: CatNode[]): CatNode[] =>
  tree.flatMap((node) => [node, ...allIn(node.children ?? [])]);

/** Those that goods can be put into. */
export const openIn = (tree: CatNode[]): CatNode[] =>
  tree
    .filter(({ status }) => status !== 0)
    .map((node) => (node.children ? { ...node, children: openIn(node.children) } : node));

/** A value that the page behind a link needs. */
export interface LinkParam {
  key: string;
  /** Asks for it. */
  desc: string;
  is_required: boolean;
  value: string;
}

/** A page that an advert can lead to. */
export interface LinkOption {
  name: string;
  /** Its address. */
  value: string;
  open_type: string;
  params?: LinkParam[];
}

export const linkTypes = { base: '基础', order: '订单', marketing: '营销', plugin: '插件', diy: '微页面' };
export type LinkOptions = Record<keyof typeof linkTypes, LinkOption[]>;

type Advert = Pick<Category, 'advert_pic' | 'advert_url' | 'advert_open_type'> & {
  advert_params: (Partial<LinkParam> & Pick<LinkParam, 'key' | 'value'>)[];
};

/** Whether an advert leads to this page; several have one address, and a value each that tells them apart. */
export const leadsTo = (
  { value, params = [] }: LinkOption,
  { advert_url, advert_params }: Pick<Advert, 'advert_url' | 'advert_params'>,
) =>
  value === advert_url &&
  params.length === advert_params.length &&
  params.every((param) =>
    advert_params.some(({ key, value }) => key === param.key && (!param.value || value === param.value)),
  );

/** A category as its editor writes it. */
export interface CategoryForm extends Advert {
  /** Of one that is there already. */
  id?: number;
  level: number;
  name: string;
  /** Smaller ones stand first. */
  sort: number | string;
  pic_url: string;
  /** The same where there is room, with the name in it. */
  big_pic_url: string;
  /** As text. */
  status: string;
  is_show: number;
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
  /** Some servers leave it to be counted. */
  level?: number;
  /** Those above it, in any order; 0 stands above the first level. */
  parents: { id: number; name: string; parent_id: number }[];
}

/** What the page behind an advert needs; some servers tell the list as its JSON text. */
export const paramsOf = (told: Advert['advert_params'] | string): Advert['advert_params'] =>
  typeof told === 'string'
    ? Object.values(readValue<Advert['advert_params']>(told) ?? []).map((param) => ({
        ...param,
        value: String(param.value),
      }))
    : told;

const read = { method: 'GET' } as const;

/** Whose categories they are. */
interface Whose {
  /** 0: the mall's. */
  mch_id: number;
}

export const categoryTree = officeCall<Whose, { list: CatNode[] }>('cat', read, 'mch_cat');
export const categoryRecord = officeCall<Whose & { id: number }, { detail: CategoryRecord }>(
  'cat_edit',
  read,
  'mch_cat_edit',
);
export const saveCategory = officeCall<Whose & { form: CategoryForm }, string>(
  'cat_edit',
  { worded: true, once: true },
  'mch_cat_edit',
);
export const deleteCategory = officeCall<Whose & { id: number }, string>(
  'cat_destroy',
  { worded: true, once: true },
  'mch_cat_destroy',
);

/** The mall's own as merchants find them, or with an id one of them: theirs to choose from, not to change. */
export const mallCategories = shopCall<{ id?: number }, { list: CatNode[]; detail?: CategoryRecord }>(
  'cat',
  read,
);
export const changeMallCategory = shopCall<{ form?: CategoryForm }>('cat');

/** The tree from which an office chooses; merchants also put their goods into the mall's, with `type` "mall". */
export const treeFor = (type: string) =>
  type === 'mall' ? { ...categoryTree, shop: mallCategories } : categoryTree;

/** The pages that an advert can lead to. */
export const linkOptions = mall<void, { list: LinkOptions }>('app_admin.pick_link', read);
