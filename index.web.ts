import 'expo-router/entry';
// What is around every screen comes with the first script, not in many pieces after it.
import '@/shell/root-layout';
