// What the made Android project needs beyond the settings in app.config.ts.
const { appendFileSync } = require('node:fs');
const path = require('node:path');
const {
  AndroidConfig,
  withAndroidManifest,
  withAppBuildGradle,
  withDangerousMod,
} = require('expo/config-plugins');

/**
 * The video compressor brings an MP3 encoder for its sound compression, which the app never calls. Its licence asks for
 * the source of every app that carries it, and its manifest for a backup of ours.
 */
const withoutMp3Encoder = (config) =>
  withDangerousMod(
    withAppBuildGradle(config, (project) => {
      project.modResults.contents += `
configurations.configureEach {
    exclude group: 'com.github.kaushik-naik', module: 'TAndroidLame'
}
`;
      return project;
    }),
    [
      'android',
      (project) => {
        // Release builds stop at classes that are called but missing.
        const rules = path.join(project.modRequest.platformProjectRoot, 'app/proguard-rules.pro');
        appendFileSync(rules, '\n-dontwarn com.naman14.androidlame.**\n');
        return project;
      },
    ],
  );

/** A library that wants a backup stops the build unless ours is said to be the last word. */
const withoutBackup = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: application } = AndroidConfig.Manifest.getMainApplicationOrThrow(project.modResults);
    AndroidConfig.Manifest.ensureToolsAvailable(project.modResults);
    application['tools:replace'] = 'android:allowBackup';
    return project;
  });

module.exports = (config) => withoutBackup(withoutMp3Encoder(config));
