// Changes to the generated Android project that app.config.ts cannot express.
const { appendFileSync } = require('node:fs');
const path = require('node:path');
const {
  AndroidConfig,
  withAndroidManifest,
  withAppBuildGradle,
  withDangerousMod,
  withMainActivity,
} = require('expo/config-plugins');

/**
 * The video compressor depends on an MP3 encoder for audio compression, which the app never uses. The
 * encoder's licence requires the source code of every app that ships it, and its manifest enables backups of
 * our app.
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
        // Release builds fail on references to missing classes.
        const rules = path.join(project.modRequest.platformProjectRoot, 'app/proguard-rules.pro');
        appendFileSync(rules, '\n-dontwarn com.naman14.androidlame.**\n');
        return project;
      },
    ],
  );

/**
 * Uses the time of the build, in minutes, as its version code: stores reject a build whose code is not higher
 * than the last one.
 */
const withBuildNumber = (config) =>
  withAppBuildGradle(config, (project) => {
    project.modResults.contents += `
android.defaultConfig.versionCode = System.currentTimeMillis().intdiv(60000) as int
`;
    return project;
  });

/** Lets our manifest win over those of libraries: a conflicting value would otherwise fail the build. */
const withManifestOverrides = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: application } = AndroidConfig.Manifest.getMainApplicationOrThrow(project.modResults);
    AndroidConfig.Manifest.ensureToolsAvailable(project.modResults);
    // All texts are Russian, but a phone set to Hebrew or Arabic would mirror the layout.
    application['android:supportsRtl'] = 'false';
    application['tools:replace'] = 'android:allowBackup,android:supportsRtl';
    return project;
  });

/**
 * When Android restarts a killed app, or reopens one from the recent apps, it delivers the intent of the
 * first start again. The current intent follows, but too early for React Native, which reads it from the
 * activity later.
 */
const INTENT_HANDLER = `  override fun onNewIntent(intent: Intent) {
    setIntent(intent)
    super.onNewIntent(intent)
  }

`;

const withoutRepeatedIntent = (config) =>
  withMainActivity(config, (project) => {
    const activity = 'class MainActivity : ReactActivity() {\n';
    const start = 'super.onCreate(null)';
    const { contents } = project.modResults;
    if (![activity, start].every((part) => contents.includes(part))) {
      throw new Error('MainActivity has changed: adapt withoutRepeatedIntent in scripts/android-build.js');
    }
    const isRestart =
      'savedInstanceState != null || (intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0';
    project.modResults.contents = contents
      .replace('import android.os.Bundle', 'import android.content.Intent\nimport android.os.Bundle')
      .replace(activity, activity + INTENT_HANDLER)
      .replace(start, `if (${isRestart}) intent = Intent(Intent.ACTION_MAIN)\n    ${start}`);
    return project;
  });

/**
 * Configuration changes that would otherwise restart the activity: a keyboard is connected, the display or
 * the language changes.
 */
const HANDLED_CONFIG_CHANGES = [
  'navigation',
  'density',
  'fontScale',
  'fontWeightAdjustment',
  'locale',
  'layoutDirection',
];

const withoutActivityRestarts = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: activity } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    activity['android:configChanges'] = [activity['android:configChanges'], ...HANDLED_CONFIG_CHANGES].join(
      '|',
    );
    return project;
  });

module.exports = (config) =>
  withoutActivityRestarts(
    withoutRepeatedIntent(withManifestOverrides(withBuildNumber(withoutMp3Encoder(config)))),
  );
