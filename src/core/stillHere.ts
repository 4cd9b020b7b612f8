import { acting, pageInFront } from './pages';

/**
 * Whether somebody is still where they have tapped. Who has gone on meanwhile does something else: nothing may open in
 * front of them for it.
 */
export const isStillHere = () => !acting.length || acting.some((page) => page === pageInFront());
