// Installs missing packages, for commands in package.json without a script of their own.
import { installPackages } from './install.mjs';

installPackages();
