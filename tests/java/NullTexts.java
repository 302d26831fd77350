import java.util.*;

/**
 * What a native answers when it is given null for an object or an array. The first row holds whose
 * patterns match the native's name and the argument's class; "#2" after the class asks for the
 * second of that class. Where none matches, the argument is a constant reference of its C++ type.
 */
final class NullTexts {
    /** The native runs, or does nothing. */
    static final String TAKEN = "no exception";

    /** "%s" is the argument's class, "%c" its C++ type. */
    private static final String[][] rows = {
        {"ConstraintInfo_mTimestamp_set", "KxTimeStamp", "%c const & reference is null"},
        {".*_\\w+_set", ".*#1", TAKEN},
        {"new_Char__SWIG_1|logFmt", "String", TAKEN},
        {"Path_elements", "float\\[\\]", TAKEN},
        {"new_KxString__SWIG_2", "Char", "Attempt to dereference null nivu::Char const"},
        {"new_Color__SWIG_1", "ColorComponent", "Attempt to dereference null byte"},

        {".*UserParamsListener_(createUserParamsFrom|from.*)", "(?!.*Listener).*", TAKEN},
        {"InkItem_.*|InputMethod_pen.*", "InkItemUserParamsListener", TAKEN},
        {"InkField_(setTag|taggedWith.*)", "InkTag", "Attempt to dereference null %c"},
        {"InkRange_getReal.*|SearchResult_set.*", "InkRange", "Attempt to dereference null %c"},
        {"(Item|Ink)Range_split", ".*#[34]", "%c & reference is null"},
        {"(InkField|Segment|Candidate)_split", "(?!InkRange).*#[23]", "%c & reference is null"},
        {".*_(mapped|simplified)", "List.*", "%c & reference is null"},
        {"Segment_fontified", "ListRect", "nivu::List< kx::Rect > & reference is null"},
        {"(InkRange|InkTag|Candidate)_mapped", "Transform", "%c const & reference is null"},
        {"(InkItem|ItemRange|InkRange|InkField|Segment|InputMethod)_.*", "KxTimeStamp",
            "kx::TimeStamp const & reference is null"},
        {"(InkItem|ItemRange|InkRange|InkField|Segment|InputMethod)_.*",
            "Path|Point|Rect|Transform", "kx::%s const & reference is null"},

        {"InputMethodConfig_.*", "ListString",
            "nivu::List< kx::String > const & reference is null"},
        {"InputMethod_setListener", "InputMethodListener", TAKEN},
        {"InputMethodListener_(configured|progress|update|flowSync)", "InputMethod", TAKEN},

        {"CalcInputMethod_solve", "AtomicBoolean", "null AtomicBoolean"},
        {"Formatter_.*", "ListRect", "nivu::List< kx::Rect > const & reference is null"},
        {"Archive_read.*", "InkItemUserParamsListener", TAKEN},
        {"Archive_write.*", "(?!Archive).*", "Attempt to dereference null %c"},
        {"InkSearch_.*", "InkField|InputMethodConfig", "Attempt to dereference null %c const"},
        {"InkSearch_.*", ".*Channel", "null channel"},
        {"InkSearch_setListener", "InkSearchListener", TAKEN},
        {"InkSearchListener_configured", "InkSearch", TAKEN},
        {"InkSearchListener_searchCallBack", "List.*", "%c & reference is null"},

        {"KBVToolkit_.*", "Document", "Attempt to dereference null Document"},
        {"Document_.*", "DocumentListener", TAKEN},
        {".*_setPage", "Page", TAKEN},
        {".*Brush_configure.*", "String", "null string"},

        {"IRendererDelegate_.*", ".*Primitive", "%s const & reference is null"},
        {".*_beginConstraintDraw", "ConstraintInfo", "Attempt to dereference null %c"},
        {"GeometryComponent_setState", ".*Listener",
            "java.lang.RuntimeException: The archive can't be read"},
        {"(Geometry)?Component_.*", ".*Listener|.*Delegate", TAKEN},
        {"ComponentListener_.*", "Component", TAKEN},
        {"GeometryComponent_setState", "Archive", "Attempt to dereference null %c"},

        {".*", "byte\\[\\]", "null string"},
        {".*", ".*", "%c const & reference is null"},
    };

    /** The C++ types of the classes; any other is in kx. */
    private static final String[][] types = {
        {"Char|Color|Log|Path|Point|Rect|Transform|pt3", "nivu::%s"},
        {"KBVToolkit|Document.*|Page|IInkStorable|Stroke|.*Primitive|Tool|.*Brush(es)?", "nivu::%s"},
        {".*Delegate|ConstraintInfo", "nivu::%s"},
        {"Geometry.*|ItemInfo|ItemLength", "geometry::%s"},
        {"KxString|String", "nivu::String"},
        {"KxTimeStamp", "nivu::TimeStamp"},
        {"UnicodeDatabase|UnicodeDb", "bidi::UnicodeDatabase"},
        {"Int", "int"},
        {"Float", "float"},
        {"Long", "int64_t"},
        {"VectorByte", "std::vector< unsigned char >"},
        {"VectorChar", "std::vector< char >"},
        {".*", "kx::%s"},
    };

    private NullTexts() {}

    /** The argument is the nth of its class, from 1. */
    static String of(String nativeName, String type, int nth) {
        String[] row = Arrays.stream(rows)
                .filter(each -> nativeName.matches(each[0]))
                .filter(each -> (each[1].contains("#") ? type + "#" + nth : type).matches(each[1]))
                .findFirst().get();
        return row[2].replace("%s", type).replace("%c", cppType(type));
    }

    private static String cppType(String type) {
        if (type.startsWith("List")) {
            return "nivu::List< " + cppType(type.substring("List".length())) + " >";
        }
        return Arrays.stream(types).filter(each -> type.matches(each[0])).findFirst().get()[1]
                .replace("%s", type);
    }
}
