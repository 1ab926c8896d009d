import createIconSet from '@expo/vector-icons/createIconSet';
import ionicons from '../../assets/icons/Ionicons.json';
import material from '../../assets/icons/MaterialCommunityIcons.json';

/**
 * What the line icons lack. The fonts as they come weigh 1.7 MB: `scripts/made-files/make-icons.mjs` takes out the icons
 * that are drawn here.
 */
export const Ionicons = createIconSet(ionicons, 'ionicons', require('../../assets/icons/Ionicons.ttf'));
export const MaterialCommunityIcons = createIconSet(
  material,
  'material-community',
  require('../../assets/icons/MaterialCommunityIcons.ttf'),
);
