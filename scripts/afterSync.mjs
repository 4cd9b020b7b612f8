// Runs after Capacitor has copied the build into a phone project. Capacitor empties the build's folder `plugins`, which
// it takes for its own: copies the app's pictures in that folder again.
import { cpSync } from 'node:fs';
import { phoneBuilds } from './install.mjs';

const project = phoneBuilds[process.env.CAPACITOR_PLATFORM_NAME];
// Capacitor also runs this for the platform `web`, which has no project.
if (project) cpSync('dist/plugins', `${project}/plugins`, { recursive: true });
