import './team';
import '../earning/teamCaptains';
import '../earning/regions';
import { pastPeriods } from '../earning/shareholders';
import { table } from '../../base/database';

/** The demo resident has been a shareholder for some time, so there are past periods. */
table('', pastPeriods);
