import 'expo-router/entry';
import { defineBackgroundTasks } from '@/session/tasks';

// The phone also starts this file for one of the tasks alone, without a screen.
defineBackgroundTasks();
