// Demo data: the bonus that shareholders of the mall were paid for past weeks and months. `./team` adds the orders of
// that time. Captains of teams and agents of regions earn on these orders as well, so their rules are loaded, too.
import './team';
import '../earning/teamCaptains';
import '../earning/regions';
import { addPastPeriods } from '../earning/shareholders';
import { table } from '../../base/database';

// `addPastPeriods` adds the records. The schema is empty, as `shareholders.ts` declares the table.
table('', addPastPeriods);
