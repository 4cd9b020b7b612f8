import { Bare, open } from './own';

/** The part of town around the demo's communities. */
open('/local/geocode', () => new Bare({ district: '滨江街道' }));
