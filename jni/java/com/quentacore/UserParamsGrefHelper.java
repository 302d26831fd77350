package com.quentacore;

import java.util.concurrent.ConcurrentHashMap;
import java.util.concurrent.atomic.AtomicInteger;

/**
 * Keeps the application's objects that lie on ink items, which know them by an id.
 *
 * <p>An id has one owner in the library, which removes it. The library calls from any of its
 * threads, also while it holds locks, so nothing here runs code of the application.
 */
public final class UserParamsGrefHelper {
    private static final int NONE = -1;

    private static final ConcurrentHashMap<Integer, Object> objects = new ConcurrentHashMap<>();
    private static final AtomicInteger lastId = new AtomicInteger();

    private UserParamsGrefHelper() {}

    /** A new id, also for an object that has one; -1 for null. 0 and -1 stand for no object. */
    public static int addUserParams(Object userParams) {
        if (userParams == null) {
            return NONE;
        }
        while (true) {
            int id = lastId.incrementAndGet() & Integer.MAX_VALUE;
            if (id != 0 && objects.putIfAbsent(id, userParams) == null) {
                return id;
            }
        }
    }

    public static Object getUserParams(int id) {
        return objects.get(id);
    }

    /** Gives the object that had the id, or null. */
    public static Object removeUserParams(int id) {
        return objects.remove(id);
    }
}
