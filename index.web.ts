import './index.ts';
// What every start needs comes with the first script, not in many pieces after it.
import './src/routes/_layout';
import './src/routes/index';
