// What the made Android project needs beyond the settings in app.config.ts.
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

/** Stores take no build whose number is not higher than the last one's: it is the minute in which the build begins. */
const withBuildNumber = (config) =>
  withAppBuildGradle(config, (project) => {
    project.modResults.contents += `
android.defaultConfig.versionCode = System.currentTimeMillis().intdiv(60000) as int
`;
    return project;
  });

/** A library that wants something else stops the build unless ours is said to be the last word. */
const withLastWord = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: application } = AndroidConfig.Manifest.getMainApplicationOrThrow(project.modResults);
    AndroidConfig.Manifest.ensureToolsAvailable(project.modResults);
    // All texts are Russian, and a phone in Hebrew or Arabic would mirror the screens around them.
    application['android:supportsRtl'] = 'false';
    application['tools:replace'] = 'android:allowBackup,android:supportsRtl';
    return project;
  });

/**
 * Android gives an app that it ended, or that is opened from the recent ones, the intent of its first start again. What
 * it is opened for this time comes afterwards, and too early for React Native, which asks the activity later.
 */
const KEEP_INTENT = `  override fun onNewIntent(intent: Intent) {
    setIntent(intent)
    super.onNewIntent(intent)
  }

`;

const withFreshStart = (config) =>
  withMainActivity(config, (project) => {
    const activity = 'class MainActivity : ReactActivity() {\n';
    const start = 'super.onCreate(null)';
    const { contents } = project.modResults;
    if (![activity, start].every((part) => contents.includes(part))) {
      throw new Error('the activity does not begin as it did');
    }
    const isAgain =
      'savedInstanceState != null || (intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0';
    project.modResults.contents = contents
      .replace('import android.os.Bundle', 'import android.content.Intent\nimport android.os.Bundle')
      .replace(activity, activity + KEEP_INTENT)
      .replace(start, `if (${isAgain}) intent = Intent(Intent.ACTION_MAIN)\n    ${start}`);
    return project;
  });

/** Changes that would else draw the whole app anew: a keyboard is connected, the display or the language changes. */
const CHANGES = ['navigation', 'density', 'fontScale', 'fontWeightAdjustment', 'locale', 'layoutDirection'];

const withLastingActivity = (config) =>
  withAndroidManifest(config, (project) => {
    const { $: activity } = AndroidConfig.Manifest.getMainActivityOrThrow(project.modResults);
    activity['android:configChanges'] = [activity['android:configChanges'], ...CHANGES].join('|');
    return project;
  });

module.exports = (config) =>
  withLastingActivity(withFreshStart(withLastWord(withBuildNumber(withoutMp3Encoder(config)))));
