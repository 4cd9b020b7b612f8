/** A category in the tree of an office; those at the lower end have no `children`. */
export interface CatNode {
  label: string;
  /** Its id. */
  value: number;
  children?: CatNode[];
}

/** What the picker of categories is given, as `record`; it goes back with the same when they are saved. */
export interface ChosenCategories {
  chosen: CatNode[];
}
