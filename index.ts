import 'expo-router/entry';
import { defineBackgroundTasks } from '@/tasks';

// Android also runs this file for a single background task, without a screen.
defineBackgroundTasks();
