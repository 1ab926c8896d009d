import './index.ts';
// Code that every start needs belongs in the first script, not in many small ones after it.
import './src/routes/_layout';
import './src/routes/index';
