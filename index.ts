import 'expo-router/entry';
import { defineBackgroundTasks } from '@/tasks';

// The phone also starts this file for one of the tasks alone, without a screen.
defineBackgroundTasks();
