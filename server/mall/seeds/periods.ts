// `team` adds past orders, for which the shareholders get their bonus below. Captains of teams and agents of regions
// earn on the same orders, so the rules for them are loaded here, too.
import './team';
import '../earning/teamCaptains';
import '../earning/regions';
import { pastPeriods } from '../earning/shareholders';
import { table } from '../../base/database';

/**
 * Adds the past weeks and months for which shareholders were paid a bonus, as the demo resident has been one for some
 * time. The schema is empty, as `shareholders.ts` declares the table.
 */
table('', pastPeriods);
