// For the commands that have no script of their own.
import { installPackages } from './install.mjs';

installPackages();
