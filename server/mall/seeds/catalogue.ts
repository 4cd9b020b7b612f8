import { cleaning } from './cleaning';
import { family } from './family';
import { fresh } from './fresh';
import type { Shelf } from './goods';
import { home } from './home';
import { kitchen } from './kitchen';
import { pantry } from './pantry';
import { pets } from './pets';
import { plants } from './plants';
import { services } from './services';
import { snacks } from './snacks';
import { winter } from './winter';

/** All that the mall has at its first start, in the order in which it came. */
export const catalogue: Shelf = {
  ...winter,
  ...services,
  ...fresh,
  ...kitchen,
  ...pantry,
  ...snacks,
  ...home,
  ...plants,
  ...family,
  ...cleaning,
  ...pets,
};
