import { atStores } from './booking';
import { cleaning } from './cleaning';
import { family } from './family';
import { fresh } from './fresh';
import { homeware } from './homeware';
import { kitchen } from './kitchen';
import { orchard } from './orchard';
import { pantry } from './pantry';
import { pets } from './pets';
import { plants } from './plants';
import { services } from './services';
import { snacks } from './snacks';
import { forGroups } from './wholesale';
import { winter } from './winter';

/**
 * All goods that the mall sells from the first start: pairs of a category's name and its goods. The goods' ids follow
 * this order.
 */
export const catalogue = [
  winter,
  services,
  fresh,
  kitchen,
  pantry,
  snacks,
  homeware,
  plants,
  family,
  cleaning,
  pets,
  orchard,
  forGroups,
  atStores,
].flatMap((shelf) => Object.entries(shelf));
