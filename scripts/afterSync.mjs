// The phones' toolkit has put the build into a project, where it takes the folder `plugins` for its own and empties it:
// the app's pictures in there come back.
import { cpSync } from 'node:fs';
import { phoneBuilds } from './install.mjs';

const project = phoneBuilds[process.env.CAPACITOR_PLATFORM_NAME];
// It asks for a browser, too.
if (project) cpSync('dist/plugins', `${project}/plugins`, { recursive: true });
