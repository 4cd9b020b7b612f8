/*
 * Compares the values that the Android and iOS projects repeat with `package.json` and the
 * Capacitor configuration. It reads the project files as text and picks the values out with `all`,
 * so nothing is built. The paths are relative: the tests have to run in the folder of
 * `package.json`.
 */
import { existsSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import config from '../../capacitor.config';

const read = (file: string) => readFileSync(file, 'utf8');
const { version } = JSON.parse(read('package.json')) as { version: string };
const [major, minor, patch] = version.split('.').map(Number) as [number, number, number];
/**
 * Version 1.4.2 gives "10402". Minor and patch have to stay below 100: 1.0.100 and 1.1.0 would
 * both give "10100".
 */
const build = String(major * 10_000 + minor * 100 + patch);
/**
 * Returns the first group of each match, in the order of the text. `matchAll` throws without the
 * flag `g`.
 */
const all = (text: string, what: RegExp) => [...text.matchAll(what)].map(([, found]) => found!);

test('both projects have one name, one id and the app’s version', () => {
  const gradle = read('android/app/build.gradle');
  expect(all(gradle, /version(?:Name "|Code )([\d.]+)/g)).toEqual([build, version]);
  const [name] = all(read('android/app/src/main/res/values/strings.xml'), /"app_name">(.*)</g);
  const xcode = read('ios/App/App.xcodeproj/project.pbxproj');
  // The set merges repeated ids, so a single different one fails the test.
  expect(new Set(all(xcode, /PRODUCT_BUNDLE_IDENTIFIER = (.*);/g))).toEqual(new Set([config.appId]));
  expect(new Set(all(xcode, /(?:MARKETING|CURRENT_PROJECT)_VERSION = (.*);/g))).toEqual(
    new Set([build, version]),
  );
  expect(all(read('ios/App/App/Info.plist'), /<key>CFBundleDisplayName<\/key>\s*<string>(.*)</g)).toEqual([
    name,
  ]);
});

test('phones that are too old have a page to read', () =>
  expect(existsSync(`public/${config.server.errorPath}`)).toBe(true));

// The order counts in both lists. A reason with fewer than eight Chinese characters drops its key
// from the second list.
test('they ask for what the app uses, and for nothing more', () => {
  expect(
    all(
      read('android/app/src/main/AndroidManifest.xml'),
      /uses-permission android:name="android.permission.(\w+)"/g,
    ),
  ).toEqual([
    'INTERNET',
    'ACCESS_NETWORK_STATE',
    'ACCESS_COARSE_LOCATION',
    'ACCESS_FINE_LOCATION',
    'CAMERA',
    'RECORD_AUDIO',
    'MODIFY_AUDIO_SETTINGS',
  ]);
  // Each with a reason that people can read.
  expect(
    all(read('ios/App/App/Info.plist'), /<key>NS(\w+)UsageDescription<\/key>\s*<string>[一-龥，、]{8,}</g),
  ).toEqual([
    'Camera',
    'LocationAlwaysAndWhenInUse',
    'LocationWhenInUse',
    'Microphone',
    'PhotoLibraryAdd',
    'PhotoLibrary',
    'SpeechRecognition',
  ]);
});
